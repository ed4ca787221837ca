import { type ComponentProps, type InputEvent, type KeyboardEvent, useId, useState } from 'react';
import { classNames, TextInput } from '../../ui';

/** What was typed is done: the next key belongs to the tools again. */
export function leaveByEnter({ key, currentTarget, nativeEvent }: KeyboardEvent<HTMLInputElement>): void {
  if (key === 'Enter' && !nativeEvent.isComposing) currentTarget.blur();
}

/** The browser drops a comma, and takes an "e" for a part of the number. */
function writeAsNumber(event: InputEvent<HTMLInputElement>): void {
  const number = event.data.replaceAll(',', '.').replaceAll(/[^\d.+-]/g, '');
  if (number === event.data) return;
  event.preventDefault();
  // Without anything left of it, what was selected stays.
  if (number !== '') document.execCommand('insertText', false, number);
}

interface TypedNumberProps extends Omit<ComponentProps<typeof TextInput>, 'value' | 'onChange' | 'onBlur' | 'type'> {
  value: number;
  /** With every change, as it was typed; empty when it is no number. */
  onType(text: string): void;
}

/** Shows what was typed until the field is left, also where the value is clamped or rounded. */
export function TypedNumber({ value, onType, className, ...input }: TypedNumberProps) {
  const [typed, setTyped] = useState<string | null>(null);
  return (
    <TextInput
      size="sm"
      {...input}
      type="number"
      className={classNames('tabular-nums', className)}
      value={typed ?? value}
      onChange={({ target, nativeEvent }) => {
        // Composed input, such as Korean, can't be prevented: without a change of state React restores the number.
        if (target.validity.badInput && (nativeEvent as globalThis.InputEvent).isComposing) return;
        setTyped(target.value);
        onType(target.value);
      }}
      onBeforeInput={writeAsNumber}
      onBlur={() => setTyped(null)}
      onKeyDown={leaveByEnter}
    />
  );
}

interface NumberFieldProps extends Omit<TypedNumberProps, 'id'> {
  label: string;
}

/** A number behind its label. */
export function NumberField({ label, className, ...field }: NumberFieldProps) {
  const id = useId();
  return (
    <div className="flex items-center justify-between gap-3">
      <label htmlFor={id}>{label}</label>
      <TypedNumber id={id} className={classNames('w-14 flex-none', className)} {...field} />
    </div>
  );
}

/** Room for the name: one letter, two Korean syllables, or a word. */
const beside = ({ length }: string) => (length > 2 ? 'pl-16' : length === 2 ? 'pl-12' : 'pl-7');

/** A number with its short name inside the field. */
export function AxisField({ label, className, ...field }: NumberFieldProps) {
  const id = useId();
  return (
    <div className="relative flex min-w-0">
      <label htmlFor={id} className="pointer-events-none absolute inset-y-0 left-2.5 leading-8 text-subtle">
        {label}
      </label>
      <TypedNumber id={id} className={classNames(beside(label), className)} {...field} />
    </div>
  );
}

/** The whole number that a text begins with. */
export function wholeNumber(text: string, otherwise: number): number {
  const number = Number.parseInt(text, 10);
  return Number.isNaN(number) ? otherwise : number;
}
