import { LoaderCircle } from 'lucide-react';
import { Children, type ComponentPropsWithRef, type ReactNode } from 'react';
import { classNames } from './classNames';

export type ButtonVariant = 'primary' | 'subtle' | 'ghost' | 'danger';
type ButtonSize = 'md' | 'sm';

interface ButtonProps extends ComponentPropsWithRef<'button'> {
  variant?: ButtonVariant;
  size?: ButtonSize;
  /** The button's action is running: it can't be pressed and shows a spinner, at the same size. */
  busy?: boolean;
  busyLabel?: string;
}

const BASE =
  'inline-flex flex-none items-center justify-center gap-2 rounded-lg border border-transparent font-semibold ' +
  'whitespace-nowrap select-none transition-[background-color,border-color,color,box-shadow] ' +
  'disabled:cursor-not-allowed aria-busy:cursor-progress [&_svg]:size-4 [&_svg]:flex-none';

const VARIANTS: Record<ButtonVariant, string> = {
  primary: 'quorvel-lit bg-accent-button text-white shadow-button enabled:hover:shadow-glow',
  subtle: 'border-line bg-surface-muted text-ink enabled:hover:border-line-strong enabled:hover:bg-surface-hover',
  ghost: 'text-muted enabled:hover:bg-ink/6 enabled:hover:text-ink',
  danger: 'bg-danger-button text-white shadow-button enabled:hover:bg-danger-hover',
};

const SIZES: Record<ButtonSize, string> = {
  md: 'h-control px-4 text-body',
  sm: 'h-control-sm px-3 text-label',
};

const LAYER = 'inline-flex items-center justify-center gap-2 [grid-area:1/1]';

/** The text of a face that is nothing but text, so that a busy button can keep it as its name. */
function plainText(children: ReactNode): string | undefined {
  const parts = Children.toArray(children);
  return parts.length > 0 && parts.every((part) => typeof part === 'string' || typeof part === 'number')
    ? parts.join('')
    : undefined;
}

export function BaseButton({
  variant = 'subtle',
  size = 'md',
  className,
  type = 'button',
  busy = false,
  busyLabel,
  disabled,
  onClick,
  children,
  'aria-label': ariaLabel,
  'aria-busy': ariaBusy,
  'aria-disabled': ariaDisabled,
  ...rest
}: ButtonProps) {
  const off = disabled || busy || ariaDisabled === true || ariaDisabled === 'true';
  return (
    <button
      {...rest}
      type={type}
      disabled={off}
      onClick={off ? undefined : onClick}
      aria-busy={busy || ariaBusy}
      aria-label={ariaLabel ?? (busy && !busyLabel ? plainText(children) : undefined)}
      className={classNames(BASE, VARIANTS[variant], SIZES[size], off && !busy && 'opacity-45', className)}
    >
      {busy || busyLabel ? (
        <span className="grid">
          <span className={classNames(LAYER, busy && 'invisible')} aria-hidden={busy || undefined}>
            {children}
          </span>
          <span className={classNames(LAYER, !busy && 'invisible')} aria-hidden={!busy || undefined}>
            <LoaderCircle aria-hidden className={busy ? 'motion-safe:animate-spin' : undefined} />
            {busyLabel}
          </span>
        </span>
      ) : (
        children
      )}
    </button>
  );
}

/** The screens' button. Row layouts know it by its marker. */
export function Button({ variant = 'primary', ...rest }: ButtonProps) {
  return <BaseButton data-ui="btn" variant={variant} {...rest} />;
}
