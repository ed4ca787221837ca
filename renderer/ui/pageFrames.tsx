// Frames of pages, and the small layouts that stand in them.
import type { ReactNode } from 'react';
import { mapInOrder } from './mapInOrder';

interface TitledProps {
  title: string;
  children?: ReactNode;
}

/** A page under a row of tabs that has one entry, which is the page's heading. */
export function PageTabsFrame({ title, children }: TitledProps) {
  return (
    <section className="quorvel-page-stack">
      <nav className="quorvel-library-tabs" aria-label={title}>
        <h1 aria-current="page">{title}</h1>
      </nav>
      {children}
    </section>
  );
}

export function FormPanel({ title, children }: TitledProps) {
  return (
    <section className="quorvel-panel quorvel-form-stack">
      <h2 className="quorvel-section-title">{title}</h2>
      {children}
    </section>
  );
}

interface AccountLayoutProps extends TitledProps {
  navigation: ReactNode;
}

export function AccountLayout({ title, navigation, children }: AccountLayoutProps) {
  return (
    <section className="quorvel-account">
      <h1>{title}</h1>
      <nav className="quorvel-account__nav" aria-label={title}>
        {navigation}
      </nav>
      <div className="quorvel-account__content">{children}</div>
    </section>
  );
}

interface Fact {
  label: ReactNode;
  value: ReactNode;
}

export function FactList({ items }: { items: readonly Fact[] }) {
  return (
    <dl className="quorvel-subscription-facts">
      {mapInOrder(items, ({ label, value }) => (
        <div>
          <dt>{label}</dt>
          <dd>{value}</dd>
        </div>
      ))}
    </dl>
  );
}
