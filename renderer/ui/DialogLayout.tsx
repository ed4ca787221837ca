/*
 * Stacks a header, a middle row and a footer in one column that fills the dialog. Optional parts
 * are left out when their prop is empty, and only the rail and the main area scroll. It sets no
 * ids and knows nothing of the modal around it: `ConfirmDialog` and `FormModal` wrap the title in
 * a span with the id that their modal is labelled by.
 */
import type { ReactNode } from 'react';
import { BaseButton } from './Button';
import { classNames } from './classNames';

interface DialogLayoutProps {
  title: ReactNode;
  description?: ReactNode;
  children?: ReactNode;
  /**
   * Stays in view below the scrolling body. Without it the body takes the larger bottom padding,
   * `pb-6` instead of `pb-2`, so that the content keeps its distance from the edge.
   */
  footer?: ReactNode;
  /** A side column: left of the main area, above it on narrow windows. */
  rail?: ReactNode;
  /** Gives the header a close button. */
  close?: () => void;
  /**
   * The accessible name of the close button, whose only content is the × sign. Pass it together
   * with `close`.
   */
  closeLabel?: string;
  /**
   * Disables the close button and nothing else; buttons in the footer are the caller's to disable.
   */
  busy?: boolean;
}

/** The inside of a dialog. Header and footer keep their size; the body scrolls. */
export function DialogLayout({
  title,
  description,
  children,
  footer,
  rail,
  close,
  closeLabel,
  busy,
}: DialogLayoutProps) {
  // `min-h-0` is needed on the nested flex boxes: by default they don't shrink below their
  // content, and the body would push the footer out instead of scrolling.
  return (
    <div className="flex min-h-0 flex-1 flex-col">
      <div className="flex flex-none items-start gap-4 px-6 pt-6 pb-3">
        <div className="min-w-0 flex-1">
          <h2 className="text-h2 font-bold break-words">{title}</h2>
          {description && <div className="mt-1 text-muted">{description}</div>}
        </div>
        {close && (
          <BaseButton
            variant="ghost"
            size="sm"
            className="-mt-0.5 -mr-2 w-control-sm p-0 text-h1 font-normal"
            aria-label={closeLabel}
            disabled={busy}
            onClick={close}
          >
            ×
          </BaseButton>
        )}
      </div>
      <div className="flex min-h-0 flex-1 flex-col md:flex-row">
        {rail && (
          <div className="max-h-48 flex-none overflow-y-auto px-6 py-2 md:max-h-none md:w-60 md:border-r md:border-line-soft">
            {rail}
          </div>
        )}
        <div
          className={classNames(
            'min-h-0 min-w-0 flex-1 overflow-y-auto overscroll-contain px-6 pt-1',
            footer ? 'pb-2' : 'pb-6',
          )}
        >
          {children}
        </div>
      </div>
      {footer && <div className="flex flex-none flex-wrap justify-end gap-2 px-6 pt-4 pb-6">{footer}</div>}
    </div>
  );
}
