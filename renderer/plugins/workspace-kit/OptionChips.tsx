import { useState } from 'react';
import { isSubmitEnter, TextInput } from '../../ui';

interface OptionChipsProps {
  label: string;
  options: readonly string[];
  value?: string;
  onSelect(value: string): void;
  isMissing?: boolean;
  allowCustomInput?: boolean;
  getOptionLabel?(option: string): string;
  customLabel: string;
  missingLabel: string;
  disabled?: boolean;
  /** Every letter of an own answer counts at once, not only the finished text. */
  commitOnChange?: boolean;
}

/** One question: an option, or an answer in one's own words. */
export function OptionChips({
  label,
  options,
  value,
  onSelect,
  isMissing = false,
  allowCustomInput = true,
  getOptionLabel = (option) => option,
  customLabel,
  missingLabel,
  disabled = false,
  commitOnChange = false,
}: OptionChipsProps) {
  const customText = value !== undefined && !options.includes(value) ? value : '';
  const [field, setField] = useState({ value, text: customText });
  if (field.value !== value) setField({ value, text: customText });

  const type = (text: string) => {
    // On the way to a longer text it may be one of the options: the field keeps it all the same.
    setField({ value: commitOnChange ? text : value, text });
    if (commitOnChange) onSelect(text);
  };
  const commit = () => {
    const text = field.text.trim();
    if (!commitOnChange && text) onSelect(text);
  };

  return (
    <fieldset disabled={disabled} className="flex flex-col gap-2">
      <legend className="mb-2 font-semibold first-letter:uppercase">{label}</legend>
      {isMissing && <p className="text-caption text-danger">{missingLabel}</p>}
      {options.length > 0 && (
        <div className="quorvel-chips">
          {options.map((option) => (
            <button key={option} type="button" aria-pressed={option === value} onClick={() => onSelect(option)}>
              {getOptionLabel(option)}
            </button>
          ))}
        </div>
      )}
      {allowCustomInput && (
        <TextInput
          size="sm"
          aria-label={customLabel}
          placeholder={customLabel}
          className="max-w-96"
          value={field.text}
          onChange={(event) => type(event.target.value)}
          onBlur={commit}
          onKeyDown={(event) => {
            if (!isSubmitEnter(event)) return;
            event.preventDefault();
            event.currentTarget.blur();
          }}
        />
      )}
    </fieldset>
  );
}
