import type { ReactNode } from 'react';

interface LeftPanelBodyProps {
  children: ReactNode;
  /** Stays in view at the foot. */
  action?: ReactNode;
}

/** The content of a workspace's left panel. */
export function LeftPanelBody({ children, action }: LeftPanelBodyProps) {
  return (
    <section className="production-panel">
      <div className="production-panel__body">{children}</div>
      {action && <footer className="production-panel__action">{action}</footer>}
    </section>
  );
}
