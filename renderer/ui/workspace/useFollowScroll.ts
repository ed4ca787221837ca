import { type RefObject, useLayoutEffect, useRef, useState } from 'react';
import { hasScrolledBack } from '../hasScrolledBack';

/** So near to its end a log counts as being read at the end. */
const NEAR_END = 48;

interface Place {
  top: number;
  following: boolean;
}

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
  const places = useRef(new Map<string, Place>());
  const shownKey = useRef<string | null>(null);
  const place = useRef<Place>({ top: 0, following: true });
  const [detached, setDetached] = useState(false);

  const toEnd = () => {
    const scroller = ref.current;
    if (!scroller) return;
    scroller.scrollTop = scroller.scrollHeight;
    place.current.top = scroller.scrollTop;
  };

  const [observer] = useState(
    () =>
      new ResizeObserver(() => {
        if (place.current.following) toEnd();
      }),
  );
  // The observer reports growth after the next frame's layout. Measuring after each change would force another one.
  // biome-ignore lint/correctness/useExhaustiveDependencies: new content moves the end.
  useLayoutEffect(() => {
    const scroller = ref.current;
    if (!scroller) return;
    if (shownKey.current !== key) {
      shownKey.current = key;
      place.current = places.current.get(key) ?? { top: 0, following: true };
      places.current.set(key, place.current);
      setDetached(!place.current.following);
      if (!place.current.following) scroller.scrollTop = place.current.top;
    }
    // A smaller window, or a longer text below it, takes room from it.
    const grows = [scroller, scroller.lastElementChild].filter((element) => element !== null);
    for (const element of grows) observer.observe(element);
    return () => observer.disconnect();
  }, [key, content]);

  return {
    ref,
    detached,
    onScroll: () => {
      const scroller = ref.current;
      if (!scroller) return;
      const { top, following } = place.current;
      const { scrollTop, scrollHeight, clientHeight } = scroller;
      const isNearEnd = scrollHeight - clientHeight - scrollTop < NEAR_END;
      // Text that has come since the last frame doesn't count as scrolling away from the end.
      place.current.following = !hasScrolledBack(scroller, top) && (following || isNearEnd);
      place.current.top = scrollTop;
      setDetached(!place.current.following);
    },
    jumpToLatest: () => {
      place.current.following = true;
      setDetached(false);
      toEnd();
    },
  };
}
