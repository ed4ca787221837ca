/*
 * Lays out one setting: label and optional hint at the start, the control at the end, wrapping
 * below when the row is too narrow.
 */
import type { ReactNode } from 'react';

interface SettingsRowProps {
  label: string;
  hint?: string;
  /** The control at the end of the row. */
  children: ReactNode;
}

export function SettingsRow({ label, hint, children }: SettingsRowProps) {
  return (
    <div className="flex flex-wrap items-center justify-between gap-x-4 gap-y-2">
      <div className="min-w-0">
        <p className="font-semibold">{label}</p>
        {hint && <p className="text-caption text-subtle">{hint}</p>}
      </div>
      {children}
    </div>
  );
}
