import { StringSelectBox } from '../../ui';

interface LabeledSelectProps {
  label: string;
  options: readonly { value: string; label: string }[];
  value: string;
  onChange(value: string): void;
  placeholder?: string;
  className?: string;
  invalid?: boolean;
  onBlur?(): void;
  id?: string;
}

export function LabeledSelect({ label, className, invalid, ...select }: LabeledSelectProps) {
  return (
    <div className={className}>
      <span aria-hidden className="mb-1.5 block text-label font-semibold">
        {label}
      </span>
      <StringSelectBox {...select} ariaLabel={label} error={invalid} />
    </div>
  );
}
