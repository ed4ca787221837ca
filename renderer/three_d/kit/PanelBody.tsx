import type { ReactNode } from 'react';

interface PanelBodyProps {
  children: ReactNode;
  /** Stays in view at the foot. */
  action?: ReactNode;
}

/** The content of a workspace's left panel. */
export function PanelBody({ children, action }: PanelBodyProps) {
  return (
    <section className="production-panel">
      <div className="production-panel__body">{children}</div>
      {action && <footer className="production-panel__action">{action}</footer>}
    </section>
  );
}
