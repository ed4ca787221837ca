import { Children, type ReactNode } from 'react';
import { CardWindow } from './CardWindow';

interface CardGridProps {
  children: ReactNode;
}

const MANY = 100;

/**
 * As many columns of project cards as fit. Where that is only one, the cards lie down, with their cover beside the
 * text. Of many cards, only those in sight are rendered.
 */
export function CardGrid({ children }: CardGridProps) {
  const cards = Children.toArray(children);
  return (
    <div className="@container/cards">
      {cards.length > MANY ? (
        <CardWindow cards={cards} className={LYING_CARDS} />
      ) : (
        <div className={`${GRID} ${LYING_CARDS}`}>{cards}</div>
      )}
    </div>
  );
}

const GRID =
  'grid auto-rows-fr grid-cols-[repeat(auto-fill,minmax(min(100%,340px),1fr))] gap-4 @max-[696px]/cards:gap-3';

/** Where even they are narrow, the cover leaves the room to the name. */
const LYING_CARDS = String.raw`@max-[696px]/cards:[&_.quorvel-project-card\_\_content]:flex-row @max-[696px]/cards:[&_.quorvel-project-card\_\_cover]:h-auto @max-[696px]/cards:[&_.quorvel-project-card\_\_cover]:w-40 @max-[480px]/cards:[&_.quorvel-project-card\_\_cover]:w-16`;
