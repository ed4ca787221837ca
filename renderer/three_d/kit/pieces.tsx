// Small pieces of the left panels.
import { Badge, mapInOrder, StringSelectBox, ToggleSwitch } from '../../ui';
import { useConfigLabel } from './configLabels';
import { Field } from './Field';

interface LabelledSelectProps {
  label: string;
  /** As the configurations name them. */
  options: readonly string[];
  value: string;
  onChange(option: string): void;
}

export function LabelledSelect({ label, options, value, onChange }: LabelledSelectProps) {
  const translate = useConfigLabel();
  return (
    <Field label={label}>
      <StringSelectBox
        ariaLabel={label}
        className="h-control-sm text-label"
        options={options.map((option) => ({ value: option, label: translate(option) }))}
        value={value}
        onChange={onChange}
      />
    </Field>
  );
}

/** Shows what a list is about; nothing can be chosen. */
export function ChipRow({ chips, allSelected = false }: { chips: readonly string[]; allSelected?: boolean }) {
  const translate = useConfigLabel();
  return (
    <div className="production-pills">
      {chips.map((chip, index) => (
        <span key={chip} data-selected={allSelected || index === 0 || undefined}>
          {translate(chip)}
        </span>
      ))}
    </div>
  );
}

interface SwitchRowProps {
  label: string;
  checked: boolean;
  onChange(checked: boolean): void;
}

export function SwitchRow({ label, checked, onChange }: SwitchRowProps) {
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the switch is its control.
    <label className="production-between">
      {label}
      <ToggleSwitch label={label} checked={checked} onChange={({ target }) => onChange(target.checked)} />
    </label>
  );
}

export interface ReadinessItem {
  label: string;
  state: 'ok' | 'warn' | 'pending';
}

const READINESS = {
  ok: { text: 'production.ready', tone: 'success' },
  warn: { text: 'production.actionNeeded', tone: 'warning' },
  pending: { text: 'production.pending', tone: 'info' },
} as const;

export function ReadinessList({ items }: { items: readonly ReadinessItem[] }) {
  const translate = useConfigLabel();
  return (
    <ul className="grid gap-2">
      {mapInOrder(items, ({ label, state }) => (
        <li className="production-between">
          {translate(label)}
          <Badge tone={READINESS[state].tone}>{translate(READINESS[state].text)}</Badge>
        </li>
      ))}
    </ul>
  );
}
