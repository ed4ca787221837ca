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
  size?: 'sm' | 'md';
  /** Before the buttons. */
  children?: ReactNode;
}

/** What can be done with a result. */
export function MediaActionBar({ actions, size = 'md', children }: MediaActionBarProps) {
  return (
    <div className="flex flex-wrap items-center justify-end gap-2">
      {children}
      {actions.map(({ id, label, icon, disabled, onClick }) => (
        <BaseButton
          key={id}
          size={size}
          aria-label={label}
          title={label}
          disabled={disabled}
          className={icon ? (size === 'sm' ? 'w-control-sm p-0' : 'w-control p-0') : undefined}
          onClick={onClick}
        >
          {icon ?? label}
        </BaseButton>
      ))}
    </div>
  );
}
