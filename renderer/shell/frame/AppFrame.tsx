import { ArrowLeft } from 'lucide-react';
import type { ReactNode, Ref, RefObject } from 'react';
import { Button } from '../../ui';

const CONTENT_ID = 'quorvel-content';

interface AppFrameProps {
  children: ReactNode;
  sidebar: ReactNode;
  /** Below the content, of every screen. */
  notice: ReactNode;
  platform: string;
  collapsed: boolean;
  /** Without a top bar. */
  canvas: boolean;
  /** The page's name in the top bar. */
  label: string;
  /** The way back to the list from a page below it; it takes the place of the name. */
  backAction?: { label: string; onClick(): void };
  content: RefObject<HTMLElement | null>;
  /** What a screen reader calls the content. */
  contentLabel: string;
  /** The text of the skip link past the sidebar, which only the keyboard finds. */
  skipLabel: string;
}

export function AppFrame({
  children,
  sidebar,
  notice,
  platform,
  collapsed,
  canvas,
  label,
  backAction,
  content,
  contentLabel,
  skipLabel,
}: AppFrameProps) {
  return (
    <div className="quorvel-web-app" data-platform={platform}>
      <a
        href={`#${CONTENT_ID}`}
        className="quorvel-skip-link"
        onClick={(event) => {
          // The fragment would change the address, which belongs to the screens.
          event.preventDefault();
          content.current?.focus();
        }}
      >
        {skipLabel}
      </a>
      <ShellLayout
        content={content}
        contentLabel={contentLabel}
        collapsed={collapsed}
        canvas={canvas}
        notice={notice}
        sidebar={
          <div id="quorvel-primary-navigation" tabIndex={-1} className="quorvel-shell__sidebar">
            {sidebar}
          </div>
        }
        topbar={
          !canvas && (
            <header className="quorvel-shell__topbar">
              {backAction ? (
                <Button variant="ghost" size="sm" className="-ml-3" onClick={backAction.onClick}>
                  <ArrowLeft aria-hidden />
                  {backAction.label}
                </Button>
              ) : (
                <b>{label}</b>
              )}
              <span className="flex-1" />
            </header>
          )
        }
      >
        {children}
      </ShellLayout>
    </div>
  );
}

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
function ShellLayout({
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
