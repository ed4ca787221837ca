import './splitPanel.css';
import type { ReactNode } from 'react';

interface SplitPanelProps {
  children: ReactNode;
  panel: ReactNode;
  panelOpen: boolean;
}

/** A main section with a panel that slides in beside it, or over it where there is too little room. */
export function SplitPanel({ children, panel, panelOpen }: SplitPanelProps) {
  return (
    <div className="quorvel-split">
      <div className="quorvel-split__columns" data-open={panelOpen || undefined}>
        <div className="quorvel-split__main">{children}</div>
        <div className="quorvel-split__panel" aria-hidden={!panelOpen} inert={!panelOpen}>
          {panel}
        </div>
      </div>
    </div>
  );
}

/** Whether the panel would hide what `main` stands in. */
export function isCoveredByPanel(main: Element): boolean {
  const panel = main.closest('.quorvel-split')?.querySelector('.quorvel-split__panel');
  return panel != null && getComputedStyle(panel).position === 'absolute';
}
