import type { ChangeEventHandler } from 'react';

interface ToggleSwitchProps {
  checked: boolean;
  label: string;
  /** The id of an element that says more. */
  describedBy?: string;
  disabled?: boolean;
  onChange: ChangeEventHandler<HTMLInputElement>;
}

export function ToggleSwitch({ checked, label, describedBy, disabled, onChange }: ToggleSwitchProps) {
  return (
    <input
      type="checkbox"
      role="switch"
      className="quorvel-toggle"
      checked={checked}
      aria-checked={checked}
      aria-label={label}
      aria-describedby={describedBy}
      disabled={disabled}
      onChange={onChange}
    />
  );
}
