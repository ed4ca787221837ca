import { type ReactElement, type ReactNode, useRef, useState } from 'react';
import { classNames, columnsOf, placeCards, usePartInSight } from '../../../ui';

const keyOf = (card: ReactNode) => (card as ReactElement).key;

interface CardWindowProps {
  cards: readonly ReactNode[];
  className?: string;
}

const UPRIGHT = { gap: 16, height: 198 };
/** Where there is only one column, the cards lie down. */
const LYING = { gap: 12, height: 78 };

/**
 * A virtual grid: only the cards in sight are rendered, and always the one that last had the focus, with those beside
 * it, so that nobody loses their place by scrolling.
 */
export function CardWindow({ cards, className }: CardWindowProps) {
  const box = useRef<HTMLDivElement>(null);
  const { width, from, to } = usePartInSight(box);
  const [focused, setFocused] = useState<string | null>(null);

  const { cols, cardWidth } = columnsOf(width, { gap: UPRIGHT.gap, minColumn: 340 });
  const { gap, height: cardHeight } = cols === 1 ? LYING : UPRIGHT;
  const { places, height } = placeCards(
    cards.map(() => cardHeight),
    { cols, cardWidth, gap },
  );
  const focusedAt = cards.findIndex((card) => keyOf(card) === focused);
  const isKept = (index: number) => focusedAt >= 0 && Math.abs(index - focusedAt) <= 1;
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: its cards are the controls.
    <div
      ref={box}
      className={classNames('relative', className)}
      style={{ height }}
      onFocus={({ target }) => setFocused(target.closest<HTMLElement>('[data-card]')?.dataset.card ?? null)}
    >
      {cards.map((card, index) => {
        const place = places[index];
        if (!place || (!isKept(index) && (place.top > to || place.top + place.height < from))) return null;
        return (
          <div key={keyOf(card)} data-card={keyOf(card)} className="absolute grid" style={place}>
            {card}
          </div>
        );
      })}
    </div>
  );
}
