import type { ReactNode, Ref } from 'react';

interface ShellLayoutProps {
  sidebar: ReactNode;
  topbar: ReactNode;
  /** Below the content, of every screen. */
  notice: ReactNode;
  children: ReactNode;
  collapsed: boolean;
  /** The content is a work surface that fills its place to the edges. */
  canvas: boolean;
  content: Ref<HTMLElement>;
  /** The screen's name. */
  contentLabel: string;
}

/** The three regions. The styles read its state from the attributes. */
export function ShellLayout({
  sidebar,
  topbar,
  notice,
  children,
  collapsed,
  canvas,
  content,
  contentLabel,
}: ShellLayoutProps) {
  return (
    <div className="quorvel-shell" data-collapsed={collapsed} data-canvas={canvas}>
      {sidebar}
      <div className="quorvel-shell__body">
        {topbar}
        <main ref={content} id={CONTENT_ID} tabIndex={-1} aria-label={contentLabel} className="quorvel-shell__content">
          {children}
        </main>
        {notice}
      </div>
    </div>
  );
}

export const CONTENT_ID = 'quorvel-content';
