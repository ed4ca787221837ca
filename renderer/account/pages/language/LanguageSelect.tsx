import { SelectBox, type SelectOption } from '../../../ui';

interface LanguageSelectProps {
  value: string;
  onChange: (value: string) => void;
  label: string;
  disabled?: boolean;
  options: readonly SelectOption<string>[];
}

/** A stored language that isn't offered is still shown, but can't be chosen again. */
export function LanguageSelect({ value, onChange, label, disabled, options }: LanguageSelectProps) {
  const offered = options.some((option) => option.value === value);
  return (
    <SelectBox
      ariaLabel={label}
      value={value}
      disabled={disabled}
      options={offered ? options : [{ value, label: value, disabled: true }, ...options]}
      onChange={onChange}
    />
  );
}
