import type { ReactNode } from 'react';
import { ChoiceBar } from '../../ui';

interface FieldProps {
  label: string;
  children: ReactNode;
}

/** A name above what it names. */
export function Field({ label, children }: FieldProps) {
  return (
    <div className="production-field">
      <span className="production-field__label">{label}</span>
      {children}
    </div>
  );
}

interface SegmentedFieldProps<Value extends string> {
  label: string;
  options: readonly { value: Value; label: string }[];
  value: Value;
  disabled?: boolean;
  onChange(value: Value): void;
}

/** What fits side by side in the left panel. */
const SHORT_LABEL = 12;

/** One of a few choices, all in view: side by side, or one below the other where they need the room. */
export function SegmentedField<Value extends string>(props: SegmentedFieldProps<Value>) {
  const isStacked = props.options.some(({ label }) => label.length > SHORT_LABEL);
  return (
    <Field label={props.label}>
      <ChoiceBar {...props} className={isStacked ? 'grid' : undefined} />
    </Field>
  );
}
