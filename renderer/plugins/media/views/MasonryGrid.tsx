import { type FocusEvent, type KeyboardEvent, type ReactNode, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { columnsOf, placeCards, scrollerOf, usePartInSight } from '../../../ui';

interface MasonryGridProps<Item> {
  items: readonly Item[];
  getKey(item: Item): string;
  /** The height of the item's card at a width, in pixels. */
  heightOf(item: Item, width: number): number;
  /** Draws the card; the element that takes the focus gets the `tabIndex`. */
  renderCard(item: Item, tabIndex: number): ReactNode;
  /** Whether the card takes the focus. */
  isFocusable?(item: Item): boolean;
  /** Pictures of any shape, or cards of one height. */
  layout?: 'masonry' | 'cards';
}

const RULES = {
  masonry: { gap: 16, minColumn: 240 },
  cards: { gap: 24, minColumn: 256 },
};

/**
 * A grid of any length: only the cards in sight are rendered. It is one Tab stop, in which the arrow keys move, and
 * Home and End lead to its ends.
 */
export function MasonryGrid<Item>({
  items,
  getKey,
  heightOf,
  renderCard,
  isFocusable = () => true,
  layout = 'masonry',
}: MasonryGridProps<Item>) {
  const grid = useRef<HTMLDivElement>(null);
  const { width, from, to, seenFrom } = usePartInSight(grid);
  const rules = RULES[layout];
  const { cols, cardWidth } = columnsOf(width, rules);
  const { places, height } = useMemo(
    () =>
      placeCards(
        items.map((item) => heightOf(item, cardWidth)),
        { cols, cardWidth, gap: rules.gap },
      ),
    [items, heightOf, cols, cardWidth, rules],
  );

  const [stopKey, setStopKey] = useState<string | null>(null);
  const wantsFocus = useRef(false);
  const knownStop = items.findIndex((item) => getKey(item) === stopKey);
  const stop = knownStop >= 0 ? knownStop : items.findIndex(isFocusable);

  useLayoutEffect(() => {
    if (!wantsFocus.current) return;
    wantsFocus.current = false;
    const card = grid.current?.querySelector<HTMLElement>('[data-stop] [tabindex="0"]');
    card?.focus({ preventScroll: true });
    card?.scrollIntoView({ block: 'nearest' });
  });

  // Beside an open result there are fewer columns. The card that was pressed, or else the first one in sight, stays where
  // people see it.
  const known = useRef({ cols, places });
  useLayoutEffect(() => {
    const before = known.current;
    known.current = { cols, places };
    if (before.cols === cols || !grid.current) return;
    const scroller = scrollerOf(grid.current);
    const top = seenFrom.current;
    const isSeen = (index: number) => {
      const place = before.places[index];
      return !!place && place.top + place.height > top && place.top < top + scroller.clientHeight;
    };
    const kept = isSeen(stop) ? stop : before.places.findIndex((_, index) => isSeen(index));
    const [from, to] = [before.places[kept], places[kept]];
    if (top <= 0 || !from || !to) return;
    const now = scroller.getBoundingClientRect().top - grid.current.getBoundingClientRect().top;
    scroller.scrollTop += top + to.top - from.top - now;
    // Renders the cards that are in sight now, before the browser paints.
    scroller.dispatchEvent(new Event('scroll'));
  });

  const handleKey = (event: KeyboardEvent) => {
    // Keys pressed on a control inside a card belong to that control.
    if (!(event.target as Element).matches('[data-card]') || event.ctrlKey || event.metaKey || event.altKey) return;
    const step = { ArrowLeft: -1, ArrowRight: 1, ArrowUp: -cols, ArrowDown: cols, Home: 1, End: -1 }[event.key];
    if (!step) return;
    event.preventDefault();
    let next = event.key === 'Home' ? 0 : event.key === 'End' ? items.length - 1 : stop + step;
    for (let item = items[next]; item !== undefined; item = items[next]) {
      if (isFocusable(item)) {
        wantsFocus.current = true;
        setStopKey(getKey(item));
        return;
      }
      next += step;
    }
  };

  const handleFocus = ({ target }: FocusEvent) => {
    const key = target.closest<HTMLElement>('[data-key]')?.dataset.key;
    if (key !== undefined) setStopKey(key);
  };

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: its cards are the controls.
    <div ref={grid} className="relative" style={{ height }} onKeyDown={handleKey} onFocus={handleFocus}>
      {items.map((item, index) => {
        const place = places[index];
        const isStop = index === stop;
        // The card with the focus stays when it is scrolled away.
        if (!place || (!isStop && (place.top > to || place.top + place.height < from))) return null;
        const key = getKey(item);
        return (
          <div key={key} data-key={key} data-stop={isStop || undefined} className="absolute" style={place}>
            {renderCard(item, isStop ? 0 : -1)}
          </div>
        );
      })}
    </div>
  );
}
