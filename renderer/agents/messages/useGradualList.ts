import { useEffect, useState } from 'react';

interface ListItem {
  id: string;
  text: string;
}

interface GradualList<Item> {
  /** The last items; soon all. */
  shown: readonly Item[];
  /** About as high as the items that are still missing above them. */
  restHeight: number;
  /** Changes with everything that comes in above. */
  top: string;
}

/** So many come in above at a time. */
export const AT_A_TIME = 8;

/** A guess that keeps the scroll bar from jumping about. */
const heightOf = ({ text }: ListItem) => 60 + 21 * Math.ceil(text.length / 80);

/** How many items stand before those that fill the window, and a little more. */
function countMissing(items: readonly ListItem[]): number {
  let missing = items.length;
  for (let height = 0; missing > 0 && height < window.innerHeight * 1.5; missing--)
    height += heightOf(items[missing - 1]!);
  return missing;
}

/** Draws a long conversation from its end: what people see at once, and everything above it while the page is idle. */
export function useGradualList<Item extends ListItem>(items: readonly Item[]): GradualList<Item> {
  const firstId = items[0]?.id;
  const [state, setState] = useState(() => ({ firstId, missing: countMissing(items) }));
  let { missing } = state;
  if (firstId !== state.firstId) {
    // Older items that come in before the others are missing at first; those that are drawn stay.
    const added = Math.max(
      0,
      items.findIndex(({ id }) => id === state.firstId),
    );
    missing = state.firstId === undefined ? countMissing(items) : Math.min(missing + added, items.length);
    setState({ firstId, missing });
  }

  useEffect(() => {
    if (missing === 0) return;
    const drawMore = () => setState((now) => ({ ...now, missing: Math.max(0, now.missing - AT_A_TIME) }));
    const request = requestIdleCallback(drawMore, { timeout: 200 });
    return () => cancelIdleCallback(request);
  }, [missing]);

  return {
    shown: missing > 0 ? items.slice(missing) : items,
    restHeight: items.slice(0, missing).reduce((sum, item) => sum + heightOf(item), 0),
    top: `${firstId} ${missing}`,
  };
}
