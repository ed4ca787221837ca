import { type RefObject, useLayoutEffect, useState } from 'react';

interface GridView {
  width: number;
  /** The part of the grid in which cards are drawn, in pixels from its top: what is in sight, and a bit around it. */
  from: number;
  to: number;
}

const AROUND = 600;
/** The part moves in steps: most scrolling draws nothing anew. */
const STEP = 300;

/** Follows the width of an element and what its scrolling surroundings show of it. */
export function useGridView(element: RefObject<HTMLElement | null>): GridView {
  const [view, setView] = useState<GridView>({ width: 0, from: 0, to: 2 * AROUND });

  useLayoutEffect(() => {
    const grid = element.current;
    if (!grid) return;
    const scroller = scrollerOf(grid);
    const measure = () => {
      const top = scroller.getBoundingClientRect().top - grid.getBoundingClientRect().top;
      const from = Math.floor((top - AROUND) / STEP) * STEP;
      const next = { width: grid.clientWidth, from, to: from + scroller.clientHeight + 2 * AROUND + STEP };
      setView((known) =>
        known.width === next.width && known.from === next.from && known.to === next.to ? known : next,
      );
    };
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(grid);
    observer.observe(scroller);
    scroller.addEventListener('scroll', measure, { passive: true });
    return () => {
      observer.disconnect();
      scroller.removeEventListener('scroll', measure);
    };
  }, [element]);

  return view;
}

function scrollerOf(element: HTMLElement): HTMLElement {
  for (let parent = element.parentElement; parent; parent = parent.parentElement) {
    if (/auto|scroll/.test(getComputedStyle(parent).overflowY)) return parent;
  }
  return document.documentElement;
}
