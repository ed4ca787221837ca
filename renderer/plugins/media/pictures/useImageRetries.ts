import { useEffect, useState } from 'react';

const FIRST_PAUSE_MS = 1000;
const LONGEST_PAUSE_MS = 30_000;
/** After so many tries nobody should go on waiting for it. */
const PATIENCE = 3;

/**
 * Loads a picture again until it is there: a new result may not be served everywhere yet, or the connection is gone for a
 * while. An image with another key is another try.
 */
export function useImageRetries() {
  const [tries, setTries] = useState({ count: 0, hasFailed: false });
  const { count, hasFailed } = tries;
  useEffect(() => {
    if (!hasFailed) return;
    const pause = Math.min(FIRST_PAUSE_MS * 3 ** count, LONGEST_PAUSE_MS);
    const timer = setTimeout(() => setTries({ count: count + 1, hasFailed: false }), pause);
    return () => clearTimeout(timer);
  }, [count, hasFailed]);
  const isMissing = count + Number(hasFailed) >= PATIENCE;
  return { key: count, isMissing, onError: () => setTries({ count, hasFailed: true }) };
}
