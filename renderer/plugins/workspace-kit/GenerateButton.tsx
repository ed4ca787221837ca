import './workspaceKit.css';
import { Coins } from 'lucide-react';
import type { ReactNode } from 'react';
import { translateKey } from '../../text';
import { Button } from '../../ui';

interface CreditCostLabelProps {
  creditCost?: number;
  children?: ReactNode;
}

/** What something costs, and what it is. */
export function CreditCostLabel({ creditCost, children }: CreditCostLabelProps) {
  return (
    <>
      {creditCost !== undefined && (
        <span className="quorvel-credits">
          <Coins aria-hidden />- {creditCost}
        </span>
      )}
      {children}
    </>
  );
}

interface GenerateButtonProps {
  /** Of the interface. */
  language: string;
  creditCost?: number;
  busy?: boolean;
  disabled?: boolean;
  type?: 'button' | 'submit';
  onClick?: () => void;
  /** Above the button: why it can't be pressed, or what the price depends on. */
  hint?: ReactNode;
}

export function GenerateButton({
  language,
  creditCost = 0,
  busy = false,
  disabled = false,
  type = 'button',
  onClick,
  hint,
}: GenerateButtonProps) {
  const generate = translateKey('media.generate', language);
  const busyLabel = translateKey('media.generating', language);
  return (
    <>
      {hint && <div className="text-caption text-pretty text-muted">{hint}</div>}
      <Button
        type={type}
        className="w-full"
        aria-label={busy ? busyLabel : `${generate} - ${creditCost}`}
        title={busy ? busyLabel : generate}
        busy={busy}
        busyLabel={busyLabel}
        disabled={disabled}
        onClick={onClick}
      >
        <CreditCostLabel creditCost={creditCost}>{generate}</CreditCostLabel>
      </Button>
    </>
  );
}
