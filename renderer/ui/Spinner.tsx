import { classNames } from './classNames';

interface SpinnerProps {
  /** Diameter in pixels. */
  size?: number;
  className?: string;
  label?: string;
}

export function Spinner({ size = 16, className, label = 'Working' }: SpinnerProps) {
  return (
    <span
      role="status"
      aria-label={label}
      className={classNames(
        'inline-block flex-none animate-spin rounded-full border-2 border-line-strong border-t-accent',
        className,
      )}
      style={{ width: size, height: size }}
    />
  );
}
