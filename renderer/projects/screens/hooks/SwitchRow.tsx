import { useId } from 'react';
import { ToggleSwitch } from '../../../ui';

interface SwitchRowProps {
  label: string;
  hint: string;
  checked: boolean;
  onChange: (checked: boolean) => void;
  disabled?: boolean;
}

/** A setting that is on or off. */
export function SwitchRow({ label, hint, checked, onChange, disabled }: SwitchRowProps) {
  const hintId = useId();
  return (
    <div className="flex items-center justify-between gap-4">
      <div className="min-w-0">
        {/* Hidden from screen readers: the switch has this text as its name. */}
        <p aria-hidden className="text-label font-bold">
          {label}
        </p>
        <p id={hintId} className="text-caption text-subtle">
          {hint}
        </p>
      </div>
      <ToggleSwitch
        checked={checked}
        label={label}
        describedBy={hintId}
        disabled={disabled}
        onChange={({ target }) => onChange(target.checked)}
      />
    </div>
  );
}
