import type { LucideIcon } from 'lucide-react';
import { type ReactNode, useEffect, useState } from 'react';
import { formatNumber, useUiLanguage, useUiText } from '../../../text';
import { RangeInput } from '../../../ui';
import { Field } from '../../kit/Field';
import { LeftPanelBody } from '../../kit/LeftPanelBody';
import type { ThreeDOps } from '../state/useThreeDOps';

interface ThreeDOperationPanelProps {
  Icon: LucideIcon;
  title: string;
  /** Why it can't be done now. */
  reason?: string | null;
  children?: ReactNode;
  /** Stays in view at the foot. */
  action?: ReactNode;
  ops: Pick<ThreeDOps, 'status'>;
}

/** One thing that can be done with a model: its choices, and below them the button that does it. */
export function ThreeDOperationPanel({ Icon, title, reason, children, action, ops }: ThreeDOperationPanelProps) {
  const text = useUiText();
  return (
    <LeftPanelBody
      action={
        action && (
          <>
            {action}
            <ThreeDStatusLine {...ops} />
          </>
        )
      }
    >
      {reason && <p className="production-hint">{text(reason)}</p>}
      <h2 className="production-panel__title">
        <Icon aria-hidden />
        {text(title)}
      </h2>
      {children}
      {!action && <ThreeDStatusLine {...ops} />}
    </LeftPanelBody>
  );
}

function ThreeDStatusLine({ status }: ThreeDOperationPanelProps['ops']) {
  if (!status) return null;
  const { text, isFailure } = status;
  return (
    <p role={isFailure ? 'alert' : 'status'} className={isFailure ? 'production-hint text-danger' : 'production-hint'}>
      {text}
    </p>
  );
}

interface FaceLimitFieldProps {
  label: string;
  value: number;
  min: number;
  max: number;
  step: number;
  disabled: boolean;
  onChange(value: number): void;
}

/** A slider with a box for the exact number. What is typed stays as it is until the box is left. */
export function FaceLimitField({ label, value, min, max, step, disabled, onChange }: FaceLimitFieldProps) {
  const [typed, setTyped] = useState<{ text: string; value: number } | null>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another range has another value.
  useEffect(() => setTyped(null), [min, max]);
  const language = useUiLanguage();
  /** Whole, and within the limits. */
  const clamped = (number: number) => Math.min(max, Math.max(min, Number.isFinite(number) ? Math.round(number) : min));
  const shown = typed?.value === value ? typed.text : String(value);
  return (
    <Field label={label}>
      <div className="flex items-center gap-3">
        <RangeInput
          aria-label={label}
          className="min-w-0 flex-1"
          min={min}
          max={max}
          step={step}
          value={value}
          disabled={disabled}
          onChange={({ target }) => onChange(clamped(target.valueAsNumber))}
        />
        <input
          type="number"
          aria-label={label}
          className="production-number w-24"
          min={min}
          max={max}
          disabled={disabled}
          step="any"
          value={shown}
          onChange={({ target }) => {
            const number = target.valueAsNumber;
            const isInside = number >= min && number <= max;
            setTyped({ text: target.value, value: isInside ? clamped(number) : value });
            if (isInside) onChange(clamped(number));
          }}
          onBlur={({ target }) => {
            setTyped(null);
            onChange(clamped(target.value === '' ? min : Number(target.value)));
          }}
          onKeyDown={({ key, currentTarget }) => {
            if (key === 'Enter') currentTarget.blur();
          }}
        />
      </div>
      <span className="flex justify-between text-caption text-subtle tabular-nums">
        <span>{formatNumber(min, language)}</span>
        <span>{formatNumber(max, language)}</span>
      </span>
    </Field>
  );
}
