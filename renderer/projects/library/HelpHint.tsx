import { Lightbulb } from 'lucide-react';
import { useTranslation } from '../../text';
import { Button } from '../../ui';
import { useHelpHintDismissal } from './useHelpHintDismissal';

interface HelpHintProps {
  id: string;
  title: string;
  description: string;
}

/** A hint above a tool, until somebody dismisses it. */
export function HelpHint({ id, title, description }: HelpHintProps) {
  const { t } = useTranslation();
  const { visible, dismiss } = useHelpHintDismissal(id);
  if (!visible) return null;
  return (
    <aside className="flex flex-wrap items-center gap-x-3 gap-y-1 rounded-xl border border-accent/35 bg-accent-soft px-4 py-3">
      <Lightbulb aria-hidden className="size-5 flex-none text-accent-strong" />
      <div className="min-w-0 flex-1 basis-36">
        <p className="font-bold">{title}</p>
        <p className="text-label text-muted">{description}</p>
      </div>
      <Button variant="ghost" size="sm" className="ml-auto" onClick={dismiss}>
        {t('common.dismiss')}
      </Button>
    </aside>
  );
}
