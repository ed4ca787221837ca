/*
 * Draws a short label as a pill in the colours of its tone, neutral by default. Text wider than
 * 14em is cut off with an ellipsis.
 */
import type { ReactNode } from 'react';
import { classNames } from './classNames';
import { BADGE_TONE_CLASSES, type BadgeTone } from './looks';

export interface BadgeProps {
  children?: ReactNode;
  tone?: BadgeTone;
}

export function Badge({ children, tone = 'neutral' }: BadgeProps) {
  return (
    <span
      data-ui="badge"
      className={classNames(
        'inline-block h-5 max-w-[14em] flex-none truncate rounded-full px-2 text-caption leading-5 font-semibold',
        BADGE_TONE_CLASSES[tone],
      )}
    >
      {children}
    </span>
  );
}
