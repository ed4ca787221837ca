import type { ReactNode } from 'react';

interface AccountLayoutProps {
  title: string;
  navigation: ReactNode;
  children?: ReactNode;
}

export function AccountLayout({ title, navigation, children }: AccountLayoutProps) {
  return (
    <section className="quorvel-account quorvel-page-stack">
      <h1>{title}</h1>
      <nav className="quorvel-account__nav quorvel-tabs" aria-label={title}>
        {navigation}
      </nav>
      <div className="quorvel-account__content min-w-0">{children}</div>
    </section>
  );
}
