import type { ComponentProps, ReactNode } from 'react';
import { classNames } from '../classNames';

interface IconButtonProps extends Omit<ComponentProps<'button'>, 'children'> {
  label: string;
  icon: ReactNode;
  /** For a button that stays pressed. */
  pressed?: boolean;
  /** As menus write it. */
  shortcut?: string;
  size?: 'md' | 'sm';
}

/** A tool in a bar: an icon with a name that shows when it is pointed at. */
export function IconButton({ label, icon, pressed, shortcut, size = 'md', className, ...button }: IconButtonProps) {
  return (
    <button
      type="button"
      aria-label={label}
      aria-pressed={pressed}
      title={shortcut ? `${label} (${shortcut})` : label}
      data-size={size}
      className={classNames('quorvel-tool', className)}
      {...button}
    >
      {icon}
    </button>
  );
}
