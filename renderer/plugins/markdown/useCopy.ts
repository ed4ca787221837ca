import { useEffect, useRef, useState } from 'react';
import { useIsMounted } from '../../core/useIsMounted';

const SHOWN_MS = 2000;

/** Runs a copy action; for two seconds after its last success it counts as copied. */
export function useCopy(onCopy: () => void | Promise<void>): { isCopied: boolean; copy: () => Promise<void> } {
  const [isCopied, setIsCopied] = useState(false);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const isMounted = useIsMounted();
  useEffect(() => () => clearTimeout(timer.current), []);

  const copy = async () => {
    let succeeded = true;
    try {
      await onCopy();
    } catch {
      succeeded = false;
    }
    if (!isMounted()) return;
    clearTimeout(timer.current);
    setIsCopied(succeeded);
    if (succeeded) timer.current = setTimeout(() => setIsCopied(false), SHOWN_MS);
  };
  return { isCopied, copy };
}
