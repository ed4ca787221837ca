import type { ReactNode } from 'react';
import { BaseButton } from '../../../ui';

interface MediaAction {
  id: string;
  label: string;
  /** Without one the button shows its label. */
  icon?: ReactNode;
  disabled?: boolean;
  onClick(): void;
}

interface MediaActionBarProps {
  actions: readonly MediaAction[];
  /** Before the buttons. */
  children?: ReactNode;
}

/** What can be done with a result. */
export function MediaActionBar({ actions, children }: MediaActionBarProps) {
  return (
    <div className="flex flex-wrap items-center justify-end gap-2">
      {children}
      {actions.map(({ id, label, icon, disabled, onClick }) => (
        <BaseButton
          key={id}
          aria-label={label}
          title={label}
          disabled={disabled}
          className={icon ? 'w-control p-0' : undefined}
          onClick={onClick}
        >
          {icon ?? label}
        </BaseButton>
      ))}
    </div>
  );
}
