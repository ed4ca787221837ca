import { useState } from 'react';

const HELP_HINTS_KEY = 'quorvel.help.v1';

/** Whether the hint still shows. Once dismissed it stays away for good: a new text needs a new id, such as "….v2". */
export function useHelpHintDismissal(id: string) {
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
