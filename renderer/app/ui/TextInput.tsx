import type { ComponentPropsWithRef } from 'react';
import { classNames } from './classNames';
import { CONTROL_SURFACE } from './looks';

export interface BaseTextInputProps extends Omit<ComponentPropsWithRef<'input'>, 'size'> {
  size?: 'md' | 'sm';
  /** A stronger look for the one field that matters on a screen. */
  emphasis?: boolean;
  readOnlyStyle?: boolean;
}

/** The input element itself, for the kit's fields. */
export function BaseTextInput({
  size = 'md',
  emphasis = false,
  readOnlyStyle = false,
  className,
  ...rest
}: BaseTextInputProps) {
  return (
    <input
      data-ui="input"
      {...rest}
      className={classNames(
        CONTROL_SURFACE,
        size === 'md' ? 'h-control px-3' : 'h-control-sm px-2.5 text-label',
        emphasis && 'border-line-strong bg-surface-muted font-semibold',
        readOnlyStyle && 'border-line-soft bg-surface-muted text-muted hover:border-line-soft',
        className,
      )}
    />
  );
}

export interface TextInputProps extends BaseTextInputProps {
  flat?: boolean;
}

/** An input without label, hint or error line. `flat` and `readOnlyStyle` are accepted and mean nothing here. */
export function TextInput({ flat: _flat, readOnlyStyle: _readOnlyStyle, ...rest }: TextInputProps) {
  return <BaseTextInput {...rest} />;
}
