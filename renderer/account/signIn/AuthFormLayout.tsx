import type { ReactNode } from 'react';

interface AuthFormLayoutProps {
  title: ReactNode;
  description: ReactNode;
  form: ReactNode;
  /** Links to the other forms. */
  navigation: ReactNode;
  /** Buttons of the other ways to sign in. */
  social: ReactNode;
  extension: ReactNode;
}

export function AuthFormLayout({ title, description, form, navigation, social, extension }: AuthFormLayoutProps) {
  return (
    <div className="quorvel-form-stack">
      <header className="mb-2 flex flex-col gap-1">
        <h2 className="text-h1">{title}</h2>
        <p className="text-muted">{description}</p>
      </header>
      {form}
      <div className="flex flex-wrap items-center justify-center gap-3 text-label text-muted">{navigation}</div>
      <div className="flex flex-col gap-2 border-t border-line-soft pt-5">{social}</div>
      {extension}
    </div>
  );
}
