import type { ReactNode } from 'react';
import { classNames } from '../../../ui';

interface SettingsSectionProps {
  title: string;
  description: string;
  /** For what can't be taken back. */
  danger?: boolean;
  /** The section's control. */
  children: ReactNode;
}

export function SettingsSection({ title, description, danger = false, children }: SettingsSectionProps) {
  return (
    <section className={classNames('quorvel-panel flex flex-wrap items-center gap-4', danger && 'border-danger/35')}>
      <div className="min-w-0 flex-1 basis-60">
        <h2 className={classNames('quorvel-section-title', danger && 'text-danger')}>{title}</h2>
        <p className="text-muted">{description}</p>
      </div>
      {children}
    </section>
  );
}
