import type { CSSProperties } from 'react';
import { classNames } from '../classNames';
import { shareOf } from '../RangeInput';

interface FilledSliderProps {
  label: string;
  /** The value as people read it, "35%"; it stands behind the label. */
  text: string;
  value: number;
  min: number;
  max: number;
  step?: number;
  disabled?: boolean;
  /** Only the value shows; the label is read aloud. */
  compact?: boolean;
  className?: string;
  onChange(value: number): void;
  /** After the last change of a drag or a key press. */
  onCommit?(): void;
}

/** A slider as a bar that fills up to its value and carries its own text. */
export function FilledSlider({
  label,
  text,
  value,
  min,
  max,
  step = 1,
  disabled,
  compact,
  className,
  onChange,
  onCommit,
}: FilledSliderProps) {
  const at = shareOf({ value, min, max });
  return (
    <label className={classNames('quorvel-slider', className)} style={{ '--at': at } as CSSProperties}>
      {/* A sign belongs to the value. */}
      {!compact && <span className="whitespace-pre">{label.endsWith('±') ? label : `${label} `}</span>}
      <b>{text}</b>
      <input
        type="range"
        aria-label={label}
        aria-valuetext={text}
        min={min}
        max={max}
        step={step}
        value={value}
        disabled={disabled}
        onChange={(event) => onChange(event.target.valueAsNumber)}
        onPointerUp={onCommit}
        onKeyUp={onCommit}
      />
    </label>
  );
}
