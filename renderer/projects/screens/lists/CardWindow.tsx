import { type ReactElement, type ReactNode, useLayoutEffect, useRef, useState } from 'react';

interface CardWindowProps {
  cards: readonly ReactNode[];
  className?: string;
}

const NARROWEST = 340;
const GAP = 16;
const HEIGHT = 198;
/** Where there is only one column, the cards lie down. */
const LYING = { gap: 12, height: 78 };

interface View {
  columns: number;
  /** The rows in sight, with as many again on either side: so far can the focus or a turn of the wheel go at once. */
  firstRow: number;
  lastRow: number;
}

/**
 * Cards that stand where a grid would put them, of which only those in sight are there. The one with the focus always is,
 * so that nobody loses their place by scrolling.
 */
export function CardWindow({ cards, className }: CardWindowProps) {
  const box = useRef<HTMLDivElement>(null);
  const [view, setView] = useState<View>({ columns: 1, firstRow: 0, lastRow: 0 });
  const [focused, setFocused] = useState<number | null>(null);

  useLayoutEffect(() => {
    const element = box.current;
    if (!element) return;
    const measure = () => {
      const next = viewOf(element.getBoundingClientRect(), window.innerHeight);
      setView((view) => (JSON.stringify(view) === JSON.stringify(next) ? view : next));
    };
    const followFocus = () => {
      const card = document.activeElement?.closest<HTMLElement>('[data-card]');
      setFocused(card && element.contains(card) ? Number(card.dataset.card) : null);
    };
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(element);
    // Whichever element around the cards scrolls.
    document.addEventListener('scroll', measure, { capture: true, passive: true });
    document.addEventListener('focusin', followFocus);
    return () => {
      observer.disconnect();
      document.removeEventListener('scroll', measure, { capture: true });
      document.removeEventListener('focusin', followFocus);
    };
  }, []);

  const { columns, firstRow, lastRow } = view;
  const { height, gap } = cardSize(columns);
  const shown = cards.flatMap((card, index) => {
    const row = Math.floor(index / columns);
    return (row >= firstRow && row <= lastRow) || index === focused ? [{ card, index, row }] : [];
  });
  return (
    <div
      ref={box}
      className={className}
      style={{ position: 'relative', height: Math.ceil(cards.length / columns) * (height + gap) - gap }}
    >
      {shown.map(({ card, index, row }) => (
        <div
          key={(card as ReactElement).key}
          data-card={index}
          className="absolute grid"
          style={{
            height,
            top: row * (height + gap),
            left: `calc((100% + ${gap}px) / ${columns} * ${index % columns})`,
            width: `calc((100% + ${gap}px) / ${columns} - ${gap}px)`,
          }}
        >
          {card}
        </div>
      ))}
    </div>
  );
}

const cardSize = (columns: number) => (columns === 1 ? LYING : { height: HEIGHT, gap: GAP });

function viewOf({ width, top }: Pick<DOMRect, 'width' | 'top'>, windowHeight: number): View {
  const columns = Math.max(1, Math.floor((width + GAP) / (NARROWEST + GAP)));
  const { height, gap } = cardSize(columns);
  const rowAt = (distance: number) => Math.floor(distance / (height + gap));
  return { columns, firstRow: rowAt(-top - windowHeight), lastRow: rowAt(-top + 2 * windowHeight) };
}
