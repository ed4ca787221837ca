import type { ReactNode } from 'react';

interface CardGridProps {
  children: ReactNode;
}

/**
 * As many columns of project cards as fit. Where that is only one, the cards lie down, with their cover beside the text.
 * Cards out of sight are neither laid out nor drawn.
 */
export function CardGrid({ children }: CardGridProps) {
  return (
    <div className="@container">
      <div className={`${GRID} ${LYING_CARDS}`}>{children}</div>
    </div>
  );
}

const GRID =
  'grid grid-cols-[repeat(auto-fill,minmax(min(100%,340px),1fr))] gap-4 *:[contain-intrinsic-height:auto_12.5rem] *:[content-visibility:auto]';

const LYING_CARDS = String.raw`@max-[696px]:gap-3 @max-[696px]:*:h-20 @max-[696px]:[&_.quorvel-project-card\_\_content]:flex-row @max-[696px]:[&_.quorvel-project-card\_\_cover]:h-auto @max-[696px]:[&_.quorvel-project-card\_\_cover]:w-40`;
