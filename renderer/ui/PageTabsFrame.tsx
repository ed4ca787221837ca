import type { ReactNode } from 'react';

interface PageTabsFrameProps {
  title: string;
  children?: ReactNode;
}

/** A page under a row of tabs that has one entry, which is the page's heading. */
export function PageTabsFrame({ title, children }: PageTabsFrameProps) {
  return (
    <section className="quorvel-page-stack">
      <nav className="quorvel-library-tabs" aria-label={title}>
        <h1 aria-current="page">{title}</h1>
      </nav>
      {children}
    </section>
  );
}
