import type { ReactNode } from 'react';
import { classNames } from './classNames';
import { FIELD_ERROR, FIELD_HINT, FIELD_LABEL, FIELD_WRAPPER } from './looks';

export interface FieldFrameProps {
  /** Shown above the control. The field's id is made from it when no `id` is given: pass one where labels repeat. */
  label?: string;
  /** Help under the control while there is no error. */
  hint?: ReactNode;
  error?: ReactNode;
  /** Without the space below. */
  flat?: boolean;
  fieldClassName?: string;
  id?: string;
}

export function fieldId(prefix: 'input' | 'textarea', { id, label }: FieldFrameProps): string | undefined {
  return id ?? (label ? `${prefix}-${label.replace(/\s+/g, '-').toLowerCase()}` : undefined);
}

/** What ties a control to its label and messages. Without a message, the caller's own attributes hold. */
export function fieldAttributes(id: string | undefined, { hint, error }: FieldFrameProps) {
  const message = error ? 'error' : hint ? 'hint' : null;
  return {
    id,
    ...(error ? { 'aria-invalid': true } : undefined),
    ...(id && message ? { 'aria-describedby': `${id}-${message}` } : undefined),
  };
}

/** Label, control and message line of a form field. */
export function FieldFrame({
  id,
  label,
  hint,
  error,
  flat = false,
  fieldClassName,
  children,
}: FieldFrameProps & { children: ReactNode }) {
  return (
    <div data-ui="field" className={classNames(FIELD_WRAPPER, flat && 'pb-0', fieldClassName)}>
      {label && (
        <label htmlFor={id} className={FIELD_LABEL}>
          {label}
        </label>
      )}
      {children}
      {hint && !error && (
        <div id={id && `${id}-hint`} className={FIELD_HINT}>
          {hint}
        </div>
      )}
      {error && (
        <p id={id && `${id}-error`} role="alert" className={FIELD_ERROR}>
          {error}
        </p>
      )}
    </div>
  );
}
