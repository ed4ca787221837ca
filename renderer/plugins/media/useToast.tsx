import './views/media.css';
import { type ReactNode, useCallback, useEffect, useState } from 'react';

const SHOWN_MS = 2600;

/** A short line at the bottom that goes by itself; the next one takes its place. */
export function useToast(): { toast: ReactNode; showToast(text: string): void } {
  const [shown, setShown] = useState<{ text: string } | null>(null);
  useEffect(() => {
    if (!shown) return;
    const timer = setTimeout(() => setShown(null), SHOWN_MS);
    return () => clearTimeout(timer);
  }, [shown]);
  return {
    toast: (
      <div role="status" className="contents">
        {shown && <p className="quorvel-toast">{shown.text}</p>}
      </div>
    ),
    showToast: useCallback((text) => setShown({ text }), []),
  };
}
