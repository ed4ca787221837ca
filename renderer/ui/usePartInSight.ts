import { type RefObject, useLayoutEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';

interface PartInSight {
  /** Of the element. */
  width: number;
  /** What has to be drawn, in pixels from its top: the part in sight, and a bit around it. */
  from: number;
  to: number;
}

const AROUND = 600;
/** The part moves in steps: most scrolling draws nothing anew. */
const STEP = 300;

/** For long lists, which draw only what is near: follows what an element's scrolling surroundings show of it. */
export function usePartInSight(element: RefObject<HTMLElement | null>): PartInSight & { seenFrom: RefObject<number> } {
  /** Where exactly the part in sight began when it was last looked at. */
  const seenFrom = useRef(0);
  // Before it is measured, next to nothing: what is drawn then is never seen.
  const [part, setPart] = useState<PartInSight>({ width: 0, from: 0, to: 0 });

  useLayoutEffect(() => {
    const list = element.current;
    if (!list) return;
    const scroller = scrollerOf(list);
    const measure = () => {
      const top = scroller.getBoundingClientRect().top - list.getBoundingClientRect().top;
      seenFrom.current = top;
      const from = Math.floor((top - AROUND) / STEP) * STEP;
      const next = { width: list.clientWidth, from, to: from + scroller.clientHeight + 2 * AROUND + STEP };
      setPart((known) =>
        known.width === next.width && known.from === next.from && known.to === next.to ? known : next,
      );
    };
    measure();
    // A list that gets shorter moves under those who look at it: what they see now is drawn before they see it.
    const observer = new ResizeObserver(() => flushSync(measure));
    observer.observe(list);
    observer.observe(scroller);
    scroller.addEventListener('scroll', measure, { passive: true });
    return () => {
      observer.disconnect();
      scroller.removeEventListener('scroll', measure);
    };
  }, [element]);

  return { ...part, seenFrom };
}

/** What scrolls an element. */
export function scrollerOf(element: Element): HTMLElement {
  for (let parent = element.parentElement; parent; parent = parent.parentElement) {
    if (/auto|scroll/.test(getComputedStyle(parent).overflowY)) return parent;
  }
  return document.documentElement;
}
