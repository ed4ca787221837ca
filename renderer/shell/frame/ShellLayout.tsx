import type { ReactNode } from 'react';

interface ShellLayoutProps {
  sidebar: ReactNode;
  topbar: ReactNode;
  children: ReactNode;
  collapsed: boolean;
  /** The content is a work surface that fills its place to the edges. */
  canvas: boolean;
}

/** The three regions. The styles read its state from the attributes. */
export function ShellLayout({ sidebar, topbar, children, collapsed, canvas }: ShellLayoutProps) {
  return (
    <div className="quorvel-shell" data-collapsed={collapsed} data-canvas={canvas}>
      {sidebar}
      <div className="quorvel-shell__body">
        {topbar}
        <main className="quorvel-shell__content">{children}</main>
      </div>
    </div>
  );
}
