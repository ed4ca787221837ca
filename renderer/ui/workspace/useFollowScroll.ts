import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react';

/** So near to its end a log counts as being read at the end. */
const NEAR_END = 48;

interface FollowScroll<Scroller extends HTMLElement> {
  ref: RefObject<Scroller | null>;
  onScroll(): void;
  /** Somebody reads further up: offer the way back to the end. */
  detached: boolean;
  jumpToLatest(): void;
}

/**
 * Keeps a growing log or conversation at its end, unless somebody has scrolled away from it. Each key keeps its own place.
 */
export function useFollowScroll<Scroller extends HTMLElement = HTMLDivElement>(
  key: string,
  content: unknown,
): FollowScroll<Scroller> {
  const ref = useRef<Scroller>(null);
  const places = useRef(new Map<string, { top: number; following: boolean }>());
  const shownKey = useRef<string | null>(null);
  const following = useRef(true);
  const [detached, setDetached] = useState(false);

  const toEnd = () => {
    if (ref.current) ref.current.scrollTop = ref.current.scrollHeight;
  };

  // biome-ignore lint/correctness/useExhaustiveDependencies: new content moves the end.
  useLayoutEffect(() => {
    const scroller = ref.current;
    if (!scroller) return;
    if (shownKey.current !== key) {
      shownKey.current = key;
      const place = places.current.get(key);
      following.current = place?.following ?? true;
      scroller.scrollTop = place?.top ?? scroller.scrollHeight;
      setDetached(!following.current);
    }
    if (following.current) toEnd();
  }, [key, content]);

  useEffect(() => {
    if (!ref.current) return;
    // A smaller window, or a longer text below it, takes room from it.
    const observer = new ResizeObserver(() => {
      if (following.current && ref.current) ref.current.scrollTop = ref.current.scrollHeight;
    });
    observer.observe(ref.current);
    return () => observer.disconnect();
  }, []);

  return {
    ref,
    detached,
    onScroll: () => {
      const scroller = ref.current;
      if (!scroller) return;
      following.current = scroller.scrollHeight - scroller.clientHeight - scroller.scrollTop < NEAR_END;
      places.current.set(key, { top: scroller.scrollTop, following: following.current });
      setDetached(!following.current);
    },
    jumpToLatest: () => {
      following.current = true;
      setDetached(false);
      toEnd();
    },
  };
}
