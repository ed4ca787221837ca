import { useId, useState } from 'react';
import { classNames, TextInput } from '../../ui';

interface NumberFieldProps {
  label: string;
  value: number;
  min?: number;
  max?: number;
  step?: number;
  disabled?: boolean;
  /** Of the input. */
  className?: string;
  /** With every change, as it was typed; empty when it is no number. */
  onType(text: string): void;
}

/** A number behind its label. What is typed stays as typed until the field is left, whatever becomes of it. */
export function NumberField({ label, value, className, onType, ...input }: NumberFieldProps) {
  const id = useId();
  const [typed, setTyped] = useState<string | null>(null);
  return (
    <div className="flex items-center justify-between gap-3">
      <label htmlFor={id}>{label}</label>
      <TextInput
        id={id}
        type="number"
        size="sm"
        {...input}
        className={classNames('w-14 flex-none tabular-nums', className)}
        value={typed ?? value}
        onChange={({ target }) => {
          setTyped(target.value);
          onType(target.value);
        }}
        onBlur={() => setTyped(null)}
      />
    </div>
  );
}

/** The whole number that a text begins with. */
export function wholeNumber(text: string, otherwise: number): number {
  const number = Number.parseInt(text, 10);
  return Number.isNaN(number) ? otherwise : number;
}
