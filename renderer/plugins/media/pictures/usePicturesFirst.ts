import { useEffect, useState } from 'react';
import { thumbnails } from './thumbnails';

const LONGEST_WAIT_MS = 1000;

/**
 * Whether there is time for more than what is in sight: a history of thousands keeps the page busy for a moment. True once
 * the first pictures are there, or are long in coming.
 */
export function usePicturesFirst(isFirstPageLoading: boolean): boolean {
  const [hasTime, setHasTime] = useState(false);

  useEffect(() => {
    const timer = setTimeout(() => setHasTime(true), LONGEST_WAIT_MS);
    return () => clearTimeout(timer);
  }, []);

  useEffect(() => {
    if (isFirstPageLoading) return;
    let isCurrent = true;
    void thumbnails.settled().then(() => {
      if (isCurrent) setHasTime(true);
    });
    return () => {
      isCurrent = false;
    };
  }, [isFirstPageLoading]);

  return hasTime;
}
