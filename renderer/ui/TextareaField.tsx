import type { ComponentProps } from 'react';
import { classNames } from './classNames';
import { FieldFrame, type FieldFrameProps, fieldAttributes, fieldId } from './FieldFrame';
import { CONTROL_SURFACE } from './looks';
import { TextArea } from './TextArea';

interface TextareaFieldProps extends FieldFrameProps, Omit<ComponentProps<typeof TextArea>, 'id'> {}

export function TextareaField({
  label,
  hint,
  error,
  flat,
  fieldClassName,
  id,
  className,
  rows = 3,
  ...textarea
}: TextareaFieldProps) {
  const field = { id: fieldId('textarea', { id, label }), label, hint, error, flat, fieldClassName };
  return (
    <FieldFrame {...field}>
      <TextArea
        data-ui="input"
        rows={rows}
        {...textarea}
        {...fieldAttributes(field.id, field)}
        className={classNames(
          CONTROL_SURFACE,
          'min-h-[calc(2*var(--spacing-control)+0.5rem)] resize-y px-3 py-2.5 leading-[1.45]',
          className,
        )}
      />
    </FieldFrame>
  );
}
