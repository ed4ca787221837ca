import { Lightbulb } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from '../../text';
import { Button } from '../../ui';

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

const HELP_HINTS_KEY = 'quorvel.help.v1';

/** Whether the hint still shows. Once dismissed it stays away for good: a new text needs a new id, such as "….v2". */
function useHelpHintDismissal(id: string) {
  const [visible, setVisible] = useState(() => !loadDismissedHints().has(id));
  const dismiss = () => {
    // Read again: other hints may have been dismissed meanwhile.
    saveDismissedHints(loadDismissedHints().add(id));
    setVisible(false);
  };
  return { visible, dismiss };
}

function loadDismissedHints(): Set<string> {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(HELP_HINTS_KEY) ?? '[]');
    return new Set(Array.isArray(stored) ? stored.filter((id) => typeof id === 'string') : []);
  } catch {
    return new Set();
  }
}

function saveDismissedHints(ids: ReadonlySet<string>): void {
  try {
    localStorage.setItem(HELP_HINTS_KEY, JSON.stringify([...ids]));
  } catch {
    // The hint comes back with the next visit.
  }
}
