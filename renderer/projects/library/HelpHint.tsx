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
    <aside className="@container rounded-xl border border-accent/35 bg-accent-soft">
      {/* In a narrow panel the description has the width for itself, below the other three. */}
      <div className="grid grid-cols-[auto_1fr_auto] items-center gap-x-2 p-3 @md:gap-x-3 @md:px-4">
        <Lightbulb aria-hidden className="size-5 text-accent-strong @md:row-span-2" />
        <p className="font-bold">{title}</p>
        <p className="col-span-3 row-start-2 text-label text-muted @md:col-span-1 @md:col-start-2">{description}</p>
        <Button
          variant="ghost"
          size="sm"
          className="col-start-3 row-start-1 -mr-2 px-2 @md:row-span-2 @md:mr-0 @md:px-3"
          onClick={dismiss}
        >
          {t('common.dismiss')}
        </Button>
      </div>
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
