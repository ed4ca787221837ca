import { useLayoutEffect, useMemo, useRef } from 'react';

/**
 * The same function for as long as the caller gives one. It calls the latest, so that what gets it needn't be drawn again
 * because its caller was.
 */
export function useStableCallback<Args extends unknown[], Result>(
  callback: ((...args: Args) => Result) | undefined,
): ((...args: Args) => Result | undefined) | undefined {
  const latest = useRef(callback);
  useLayoutEffect(() => {
    latest.current = callback;
  });
  const isGiven = callback !== undefined;
  return useMemo(() => (isGiven ? (...args: Args) => latest.current?.(...args) : undefined), [isGiven]);
}
