import type { ReactNode } from 'react';

interface FormPanelProps {
  title: string;
  children?: ReactNode;
}

export function FormPanel({ title, children }: FormPanelProps) {
  return (
    <section className="quorvel-panel quorvel-form-stack">
      <h2 className="quorvel-section-title">{title}</h2>
      {children}
    </section>
  );
}
