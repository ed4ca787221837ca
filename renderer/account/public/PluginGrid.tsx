/*
 * Lays out plugin cards in one to three columns with rows of equal height. The skeleton uses the
 * same grid, so the cards take the places of their placeholders.
 */
import type { ReactNode } from 'react';
import { SkeletonCard, SkeletonStatus } from '../../ui';

export function PluginGrid({ children }: { children: ReactNode }) {
  return <div className="grid auto-rows-fr gap-4 md:grid-cols-2 xl:grid-cols-3">{children}</div>;
}

export function PluginGridSkeleton({ label }: { label: string }) {
  return (
    <SkeletonStatus label={label}>
      <PluginGrid>
        {[1, 2, 3, 4, 5, 6].map((card) => (
          <SkeletonCard key={card} kind="plugin" />
        ))}
      </PluginGrid>
    </SkeletonStatus>
  );
}
