import { useCallback, useEffect, useRef } from 'react';

/** Whether the component is still on the screen: what ends after it has gone must not navigate any more. */
export function useIsMounted(): () => boolean {
  const mounted = useRef(false);
  useEffect(() => {
    mounted.current = true;
    return () => {
      mounted.current = false;
    };
  }, []);
  return useCallback(() => mounted.current, []);
}
