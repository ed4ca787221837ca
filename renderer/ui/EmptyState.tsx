import type { ReactNode } from 'react';

interface EmptyStateProps {
  title?: ReactNode;
  description?: ReactNode;
  action?: ReactNode;
  /** A decorative icon above the title. */
  icon?: ReactNode;
  /** `box` among other things on a page; `stage` alone in the middle of the place that it will fill, without a frame. */
  layout?: 'box' | 'stage';
}

/** Nothing is here yet: what this place is for, and how to begin. */
export function EmptyState({ title, description, action, icon, layout = 'box' }: EmptyStateProps) {
  return (
    <div data-ui="empty-state" data-layout={layout} role="status" className="quorvel-empty">
      {icon && (
        <span aria-hidden className="quorvel-icon-tile">
          {icon}
        </span>
      )}
      {title && <div className="text-h3 font-bold text-balance text-ink">{title}</div>}
      {description && <div className="max-w-prose text-balance">{description}</div>}
      {action && <div className="mt-2 flex flex-wrap justify-center gap-2">{action}</div>}
    </div>
  );
}
