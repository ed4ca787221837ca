import { useEffect, useState } from 'react';

/** In milliseconds. A new result may not be served everywhere yet, or the connection is gone for a moment. */
const TRY_AGAIN_AFTER = [1000, 3000, 10_000, 30_000];
/** After so many tries nobody should go on waiting for it. */
const PATIENCE = 3;

/**
 * Loads a picture again that could not be loaded, also when people come back to the window: an image with another key is
 * another try.
 */
export function useImageRetries() {
  const [tries, setTries] = useState({ count: 0, hasFailed: false });
  const { count, hasFailed } = tries;
  useEffect(() => {
    if (!hasFailed) return;
    const tryAgain = () => setTries({ count: count + 1, hasFailed: false });
    const pause = TRY_AGAIN_AFTER[count];
    const timer = pause === undefined ? undefined : setTimeout(tryAgain, pause);
    window.addEventListener('focus', tryAgain);
    return () => {
      clearTimeout(timer);
      window.removeEventListener('focus', tryAgain);
    };
  }, [count, hasFailed]);
  const isMissing = count + Number(hasFailed) >= PATIENCE;
  return { key: count, isMissing, onError: () => setTries({ count, hasFailed: true }) };
}
