import type { ComponentPropsWithRef } from 'react';
import { classNames } from './classNames';
import { CONTROL_SURFACE } from './looks';

export interface TextInputProps extends Omit<ComponentPropsWithRef<'input'>, 'size'> {
  size?: 'md' | 'sm';
  /** A stronger look for the one field that matters on a screen. */
  emphasis?: boolean;
  readOnlyStyle?: boolean;
}

/** An input without label, hint or error line. */
export function TextInput({
  size = 'md',
  emphasis = false,
  readOnlyStyle = false,
  className,
  ...rest
}: TextInputProps) {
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
