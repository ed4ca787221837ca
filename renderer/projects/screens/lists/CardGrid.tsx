import type { ReactNode } from 'react';

interface CardGridProps {
  children: ReactNode;
}

/** As many columns of project cards as fit. Cards out of sight are neither laid out nor drawn. */
export function CardGrid({ children }: CardGridProps) {
  return (
    <div className="grid grid-cols-[repeat(auto-fill,minmax(min(100%,340px),1fr))] gap-4 *:[contain-intrinsic-height:auto_12.5rem] *:[content-visibility:auto]">
      {children}
    </div>
  );
}
