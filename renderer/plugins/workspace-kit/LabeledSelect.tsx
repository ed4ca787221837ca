import './workspaceKit.css';
import { classNames, StringSelectBox } from '../../ui';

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
    <div className={classNames('quorvel-labeled', className)}>
      <span aria-hidden>{label}</span>
      <StringSelectBox {...select} ariaLabel={label} error={invalid} />
    </div>
  );
}
