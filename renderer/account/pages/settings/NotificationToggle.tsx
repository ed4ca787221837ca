/*
 * Puts a labelled switch in a settings row; the caller owns the value, and onToggle has to change
 * it.
 */
import { ToggleSwitch } from '../../../ui';
import { SettingsRow } from './SettingsRow';

interface NotificationToggleProps {
  label: string;
  on: boolean;
  onToggle: () => void;
}

export function NotificationToggle({ label, on, onToggle }: NotificationToggleProps) {
  return (
    <SettingsRow label={label}>
      <ToggleSwitch checked={on} label={label} onChange={onToggle} />
    </SettingsRow>
  );
}
