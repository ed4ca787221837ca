import type { ChangeEventHandler } from 'react';

interface ToggleSwitchProps {
  checked: boolean;
  label: string;
  onChange: ChangeEventHandler<HTMLInputElement>;
}

export function ToggleSwitch({ checked, label, onChange }: ToggleSwitchProps) {
  return (
    <input
      type="checkbox"
      role="switch"
      className="quorvel-toggle"
      checked={checked}
      aria-checked={checked}
      aria-label={label}
      onChange={onChange}
    />
  );
}
