// Class sets that several pieces share; extend or override them through `classNames`.

export const CARD_SURFACE = 'relative rounded-2xl border border-line-soft bg-surface shadow-card';
export const CARD_INTERACTIVE = 'cursor-pointer transition-colors hover:border-accent';

export const FIELD_WRAPPER = 'quorvel-field';
export const FIELD_LABEL = 'text-label font-bold';
export const FIELD_HINT = 'text-caption text-subtle';
export const FIELD_ERROR = 'm-0 text-caption text-danger';

/** The look that text inputs, text areas and the select box's button have in common. */
export const CONTROL_SURFACE =
  'w-full min-w-0 rounded-lg border border-line bg-background text-body text-ink transition-colors placeholder:text-subtle ' +
  'hover:border-line-strong focus:border-accent aria-invalid:border-danger ' +
  'disabled:cursor-not-allowed disabled:opacity-45 disabled:hover:border-line';

export type BadgeTone = 'neutral' | 'accent' | 'success' | 'warning' | 'danger' | 'info';

export const BADGE_TONE_CLASSES: Record<BadgeTone, string> = {
  neutral: 'bg-surface-muted text-muted',
  accent: 'bg-accent-soft text-accent-strong',
  success: 'bg-success-soft text-success',
  warning: 'bg-warning-soft text-warning',
  danger: 'bg-danger-soft text-danger',
  info: 'bg-info-soft text-info',
};
