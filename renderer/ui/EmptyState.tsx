import type { ReactNode } from 'react';

interface EmptyStateProps {
  title: ReactNode;
  description?: ReactNode;
  action?: ReactNode;
  /** A decorative icon above the title. */
  icon?: ReactNode;
}

export function EmptyState({ title, description, action, icon }: EmptyStateProps) {
  return (
    <div
      data-ui="empty-state"
      role="status"
      className="flex flex-col items-center gap-2 rounded-2xl border border-dashed border-line px-6 py-8 text-center"
    >
      {icon && (
        <span aria-hidden className="quorvel-icon-tile mb-1">
          {icon}
        </span>
      )}
      {title && <div className="text-h3 font-bold text-balance">{title}</div>}
      {description && <div className="max-w-prose text-muted text-balance">{description}</div>}
      {action && <div className="mt-2 flex flex-wrap justify-center gap-2">{action}</div>}
    </div>
  );
}
