import { Check, Copy } from 'lucide-react';
import type { ReactNode } from 'react';
import { useCopy } from '../../plugins/markdown/useCopy';
import { BaseButton } from '../../ui';

type CopyAction = () => void | Promise<void>;

interface CopyButtonProps {
  onCopy: CopyAction;
  label?: string;
}

function CopyButton({ onCopy, label }: CopyButtonProps) {
  const { isCopied, copy } = useCopy(onCopy);
  const Icon = isCopied ? Check : Copy;
  return (
    <BaseButton variant="ghost" size="sm" className="w-control-sm p-0" aria-label={label} title={label} onClick={copy}>
      <Icon aria-hidden className={isCopied ? 'text-success' : undefined} />
    </BaseButton>
  );
}

interface MessageBodyProps {
  children?: ReactNode;
  /** Without it there is no copy button. */
  onCopy?: CopyAction;
  copyLabel?: string;
  /** Another key begins with a button that has copied nothing yet. */
  copyKey?: string;
}

export function MessageBody({ children, onCopy, copyLabel, copyKey }: MessageBodyProps) {
  return (
    <div className="flex min-w-0 flex-col items-start gap-1">
      <div className="w-full min-w-0">{children}</div>
      {onCopy && (
        <div className="-ml-2">
          <CopyButton key={copyKey} onCopy={onCopy} label={copyLabel} />
        </div>
      )}
    </div>
  );
}
