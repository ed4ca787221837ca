import { classNames } from '../classNames';

interface ChoiceBarProps<V extends string | number> {
  label: string;
  options: readonly { value: V; label: string }[];
  value: V;
  disabled?: boolean;
  className?: string;
  onChange(value: V): void;
}

/** A few choices side by side; one is marked. */
export function ChoiceBar<V extends string | number>({
  label,
  options,
  value,
  disabled,
  className,
  onChange,
}: ChoiceBarProps<V>) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: not a form's fieldset.
    <div
      role="group"
      aria-label={label}
      className={classNames('flex gap-0.5 rounded-lg border border-line-soft bg-background p-0.5', className)}
    >
      {options.map((option) => (
        <button
          key={option.value}
          type="button"
          aria-pressed={option.value === value}
          disabled={disabled}
          className={
            'h-6.5 flex-1 rounded-md px-2 text-label font-semibold whitespace-nowrap text-muted hover:text-ink ' +
            'focus-visible:-outline-offset-2 disabled:opacity-45 ' +
            'aria-pressed:bg-surface-muted aria-pressed:text-ink aria-pressed:shadow-sm'
          }
          onClick={() => onChange(option.value)}
        >
          {option.label}
        </button>
      ))}
    </div>
  );
}
