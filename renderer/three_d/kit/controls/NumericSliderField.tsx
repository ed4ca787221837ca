import { useRef, useState } from 'react';

interface NumericSliderFieldProps {
  value: number;
  min: number;
  max: number;
  step?: number;
  unit?: string;
  decimals?: number;
  ariaLabel: string;
  onCommit(value: number, options: { final: true }): void;
}

function formatted(value: number, decimals: number): string {
  if (decimals <= 0) return String(Math.floor(value + 0.5));
  const text = value.toFixed(decimals);
  return Number.isInteger(Number(text)) ? String(Number(text)) : text;
}

/** The exact number of a slider. It counts when the box is left. */
export function NumericSliderField({
  value,
  min,
  max,
  step = 0,
  unit,
  decimals = 2,
  ariaLabel,
  onCommit,
}: NumericSliderFieldProps) {
  // The typed text is dropped when the value changes from elsewhere.
  const [edit, setEdit] = useState<{ text: string; from: number } | null>(null);
  const cancelled = useRef(false);
  const text = edit?.from === value ? edit.text : formatted(value, decimals);

  const commit = () => {
    setEdit(null);
    const typed = Number(text);
    if (cancelled.current || text.trim() === '' || !Number.isFinite(typed)) return;
    const clamp = (number: number) => Math.min(max, Math.max(min, number));
    const inside = clamp(typed);
    onCommit(step > 0 ? clamp(min + Math.floor((inside - min) / step + 0.5) * step) : inside, { final: true });
  };

  return (
    <span className="flex items-center gap-1">
      <input
        type="text"
        inputMode="decimal"
        aria-label={ariaLabel}
        className="production-number w-14 text-right"
        value={text}
        onFocus={({ target }) => {
          cancelled.current = false;
          setEdit({ text, from: value });
          target.select();
        }}
        onChange={({ target }) => setEdit({ text: target.value, from: value })}
        onBlur={commit}
        onKeyDown={({ key, currentTarget }) => {
          if (key !== 'Enter' && key !== 'Escape') return;
          cancelled.current = key === 'Escape';
          currentTarget.blur();
        }}
      />
      {unit && <span className="text-caption text-subtle">{unit}</span>}
    </span>
  );
}
