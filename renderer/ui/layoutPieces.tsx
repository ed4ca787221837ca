// Small frames without behaviour: headings, panels and rows of forms.
import type { ReactNode } from 'react';

interface PageHeadingProps {
  icon: ReactNode;
  title: ReactNode;
  description: ReactNode;
  /** Beside the title. */
  badge?: ReactNode;
}

/** The head of a page that has an icon. */
export function PageHeading({ icon, title, description, badge }: PageHeadingProps) {
  return (
    <header className="flex items-center gap-4">
      <span aria-hidden className="quorvel-icon-tile">
        {icon}
      </span>
      <div className="min-w-0">
        <div className="flex items-center gap-3">
          <h1>{title}</h1>
          {badge}
        </div>
        <p className="text-muted">{description}</p>
      </div>
    </header>
  );
}

interface SectionHeadingProps {
  title: ReactNode;
  /** Shown on the right when there is no action. */
  hint?: ReactNode;
  action?: ReactNode;
}

export function SectionHeading({ title, hint, action }: SectionHeadingProps) {
  return (
    <div data-ui="section-heading" className="flex items-baseline justify-between gap-3">
      <h2 className="min-w-0 text-h3 font-bold">{title}</h2>
      {action ?? (hint && <span className="flex-none text-label text-subtle">{hint}</span>)}
    </div>
  );
}

interface Children {
  children?: ReactNode;
}

/** One row of fields, buttons and badges: fields share the free width, the others keep theirs. */
export function ControlRow({ children }: Children) {
  return <div className="quorvel-control-row">{children}</div>;
}

export function Panel({ children }: Children) {
  return <section className="quorvel-panel">{children}</section>;
}

export function FormStack({ children }: Children) {
  return <div className="quorvel-form-stack">{children}</div>;
}

export function SuccessText({ children }: Children) {
  return <span className="text-caption text-success">{children}</span>;
}
