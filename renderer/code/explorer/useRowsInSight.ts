import { type RefObject, useEffect, useLayoutEffect, useState } from 'react';

/** Rows drawn beyond both ends, so that scrolling never meets an empty place. */
const MARGIN = 8;
/** Scrolling draws anew only after so many rows. */
const STEP = 4;
/** Before the panel has a height. */
const FIRST_HEIGHT = 800;

/** Which rows of a long list have to be drawn: from `first` up to `end`, without it. */
export function useRowsInSight(scroller: RefObject<HTMLElement | null>, rowHeight: number) {
  const [range, setRange] = useState({ first: 0, end: Math.ceil(FIRST_HEIGHT / rowHeight) + MARGIN });

  const update = () => {
    const { scrollTop = 0, clientHeight = 0 } = scroller.current ?? {};
    const top = Math.floor(scrollTop / rowHeight / STEP) * STEP;
    const first = Math.max(0, top - MARGIN);
    const end = top + STEP + Math.ceil((clientHeight || FIRST_HEIGHT) / rowHeight) + MARGIN;
    setRange((shown) => (shown.first === first && shown.end === end ? shown : { first, end }));
  };
  // A shorter list moves what is in sight without a scroll event.
  useLayoutEffect(update);
  // biome-ignore lint/correctness/useExhaustiveDependencies: it reads where the list stands at that moment.
  useEffect(() => {
    const element = scroller.current;
    if (!element) return;
    const observer = new ResizeObserver(update);
    observer.observe(element);
    return () => observer.disconnect();
  }, [scroller]);

  return { range, onScroll: update };
}
