import { type MouseEvent, type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { classNames } from './classNames';
import { isTopModal } from './modalStack';
import { useFocusTrap } from './useFocusTrap';

interface ModalFrameProps {
  /** Escape or a click beside the dialog. */
  onClose?: () => void;
  label?: string;
  /** Id of the element that names the dialog. */
  labelledBy?: string;
  /** Id of the element that says what the dialog is about. */
  describedBy?: string;
  /** The dialog can't be closed now. */
  busy?: boolean;
  header?: ReactNode;
  children?: ReactNode;
  footer?: ReactNode;
  className?: string;
  overlayClassName?: string;
}

function ModalFrame({
  onClose,
  label,
  labelledBy,
  describedBy,
  busy = false,
  header,
  children,
  footer,
  className,
  overlayClassName,
}: ModalFrameProps) {
  const dialog = useRef<HTMLDivElement>(null);
  // A selection dragged out of the dialog ends in a click on the overlay, which must not close it.
  const pressedInside = useRef(false);
  useScrollLock();
  useFocusTrap(dialog, { onClose, busy, label, labelledBy });

  const handleOverlayClick = (event: MouseEvent) => {
    // React's events bubble through the portal to whatever opened the dialog: no click may get there.
    event.stopPropagation();
    const beside = event.target === event.currentTarget && !pressedInside.current;
    pressedInside.current = false;
    if (beside && !busy && isTopModal(dialog.current)) onClose?.();
  };

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: Escape does the same by key.
    <div
      className={classNames('quorvel-overlay', overlayClassName)}
      onPointerDown={(event) => {
        pressedInside.current = event.target !== event.currentTarget;
      }}
      onClick={handleOverlayClick}
    >
      <div
        ref={dialog}
        role="dialog"
        data-ui="modal"
        tabIndex={-1}
        aria-modal="true"
        aria-label={labelledBy ? undefined : label}
        aria-labelledby={labelledBy}
        aria-describedby={describedBy}
        aria-busy={busy || undefined}
        className={classNames('quorvel-dialog', className)}
      >
        {header}
        {children}
        {footer}
      </div>
    </div>
  );
}

interface ModalProps extends ModalFrameProps {
  open: boolean;
}

export function Modal({ open, ...frame }: ModalProps) {
  // Waiting for the first mount lets a dialog that is born open inside another one open after it, and so above it.
  const [mounted, setMounted] = useState(false);
  useEffect(() => setMounted(true), []);
  return open && mounted ? createPortal(<ModalFrame {...frame} />, document.body) : null;
}

interface ScrollLock {
  count: number;
  body: string;
  root: string;
}

/** One record a document, shared by every dialog that is open in it. */
const locks = new Map<Document, ScrollLock>();

/** Keeps the page from scrolling while the caller is mounted. */
function useScrollLock(): void {
  useLayoutEffect(() => {
    const { body, documentElement: root } = document;
    const lock = locks.get(document) ?? { count: 0, body: body.style.overflow, root: root.style.overflow };
    locks.set(document, lock);
    lock.count += 1;
    body.style.overflow = 'hidden';
    root.style.overflow = 'hidden';

    return () => {
      lock.count -= 1;
      if (lock.count > 0) return;
      body.style.overflow = lock.body;
      root.style.overflow = lock.root;
      locks.delete(document);
    };
  }, []);
}
