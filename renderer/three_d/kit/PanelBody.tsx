import type { ReactNode, Ref } from 'react';

interface PanelBodyProps {
  children: ReactNode;
  /** Stays in view at the foot. */
  action?: ReactNode;
  /** What scrolls. */
  bodyRef?: Ref<HTMLDivElement>;
}

/** The content of a workspace's left panel. */
export function PanelBody({ children, action, bodyRef }: PanelBodyProps) {
  return (
    <section className="production-panel">
      <div ref={bodyRef} className="production-panel__body">
        {children}
      </div>
      {action && <footer className="production-panel__action">{action}</footer>}
    </section>
  );
}
