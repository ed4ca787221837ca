import type { ReactNode } from 'react';
import { classNames } from './classNames';
import { BADGE_TONE_CLASSES, type BadgeTone } from './looks';

export interface BadgeProps {
  children?: ReactNode;
  tone?: BadgeTone;
  className?: string;
}

export function Badge({ children, tone = 'neutral', className }: BadgeProps) {
  return (
    <span
      data-ui="badge"
      className={classNames(
        'inline-block h-5 max-w-[14em] flex-none truncate rounded-full px-2 text-caption leading-5 font-semibold',
        BADGE_TONE_CLASSES[tone],
        className,
      )}
    >
      {children}
    </span>
  );
}
