/*
 * Asks a yes or no question in a modal and runs the answer. `ConfirmDialog` and
 * `SimpleConfirmDialog` only choose words and layout; both go through `ConfirmDialogBase`, which
 * mounts `OpenConfirmDialog` while `open` is true. That inner component runs `onConfirm`, locks
 * the buttons until it settles and shows a failure under the content. It never closes itself: the
 * caller has to set `open` to false, from `onConfirm` or after it.
 */
import { type ReactNode, useId, useRef, useState } from 'react';
import { useTranslation } from '../text';
import { BaseButton, type ButtonVariant } from './Button';
import { DialogLayout } from './DialogLayout';
import { failureText } from './failureText';
import { Modal } from './Modal';

interface ConfirmContent {
  /** Goes on the element that holds the title. */
  titleId: string;
  /** Goes on the element that holds the message. */
  messageId: string;
  /** The cancel and the confirm button. */
  actions: ReactNode;
  /**
   * True while the caller is busy or `onConfirm` is still running; a custom layout needs it for
   * its own controls.
   */
  busy: boolean;
}

interface ConfirmDialogBaseProps {
  open: boolean;
  /**
   * Called by the cancel button and handed to the modal as its way to close. It is not called
   * after a successful confirm.
   */
  onClose: () => void;
  title: ReactNode;
  message?: ReactNode;
  /** A failure is shown in the dialog. The caller closes the dialog after a success. */
  onConfirm: () => unknown;
  cancelLabel: string;
  confirmLabel: string;
  cancelVariant?: ButtonVariant;
  tone?: 'default' | 'danger';
  busy?: boolean;
  /**
   * Replaces the standard layout. It has to place both ids and the actions itself, because the
   * modal refers to the ids for its name and description.
   */
  renderContent?: (content: ConfirmContent) => ReactNode;
  className?: string;
  overlayClassName?: string;
}

function ConfirmDialogBase({ open, ...dialog }: ConfirmDialogBaseProps) {
  // Its own component, so that a message of an earlier failure is gone when the dialog opens again.
  return open ? <OpenConfirmDialog {...dialog} /> : null;
}

function OpenConfirmDialog({
  onClose,
  title,
  message,
  onConfirm,
  cancelLabel,
  confirmLabel,
  cancelVariant = 'ghost',
  tone = 'default',
  busy: callerBusy = false,
  renderContent,
  className,
  overlayClassName,
}: Omit<ConfirmDialogBaseProps, 'open'>) {
  const titleId = useId();
  const messageId = useId();
  // A ref changes at once, while `pending` is seen only after the next render. Two clicks in the
  // same frame would both read `pending` as false and run the action twice.
  const running = useRef(false);
  const [pending, setPending] = useState(false);
  const [error, setError] = useState<string | null>(null);
  const busy = callerBusy || pending;

  const confirm = async () => {
    // The ref covers a run of this dialog, `busy` also covers work that the caller reports.
    if (running.current || busy) return;
    running.current = true;
    setPending(true);
    // The message of the last try goes away as soon as a new try begins, not when it ends.
    setError(null);
    try {
      // Inside the `try`, so a plain return value, a promise, a rejection and an immediate throw
      // are all handled in the same way.
      await onConfirm();
    } catch (failure) {
      setError(failureText(failure));
    } finally {
      // Released after success too, so a dialog that the caller leaves open can be confirmed
      // again.
      running.current = false;
      setPending(false);
    }
  };

  const actions = (
    <>
      <BaseButton variant={cancelVariant} disabled={busy} onClick={onClose}>
        {cancelLabel}
      </BaseButton>
      <BaseButton
        variant={tone === 'danger' ? 'danger' : 'primary'}
        busy={busy}
        busyLabel={confirmLabel}
        onClick={() => void confirm()}
      >
        {confirmLabel}
      </BaseButton>
    </>
  );

  return (
    <Modal
      open
      onClose={onClose}
      labelledBy={titleId}
      describedBy={message ? messageId : undefined}
      busy={busy}
      className={className}
      overlayClassName={overlayClassName}
    >
      {renderContent ? (
        renderContent({ titleId, messageId, actions, busy })
      ) : (
        <DialogLayout title={<span id={titleId}>{title}</span>} footer={actions}>
          <div id={messageId} className="text-muted">
            {message}
          </div>
        </DialogLayout>
      )}
      {error !== null && (
        <p role="alert" className="mx-6 -mt-2 mb-6 text-label text-danger">
          {error}
        </p>
      )}
    </Modal>
  );
}

interface ConfirmDialogProps {
  open: boolean;
  title: ReactNode;
  message?: ReactNode;
  confirmLabel?: string;
  cancelLabel?: string;
  tone?: 'default' | 'danger';
  /**
   * Work that the caller tracks itself. It swaps the confirm label for the working text, whereas a
   * run of `onConfirm` that the dialog tracks keeps the label.
   */
  busy?: boolean;
  onConfirm: () => unknown;
  onCancel: () => void;
}

/** Asks before something is done that can't be taken back. */
export function ConfirmDialog({
  title,
  message,
  confirmLabel,
  cancelLabel,
  busy = false,
  onCancel,
  ...dialog
}: ConfirmDialogProps) {
  const { t } = useTranslation();
  return (
    <ConfirmDialogBase
      {...dialog}
      title={title}
      busy={busy}
      onClose={onCancel}
      cancelLabel={cancelLabel ?? t('common.cancel')}
      confirmLabel={busy ? t('common.working') : (confirmLabel ?? t('common.confirm'))}
      overlayClassName="quorvel-modal-overlay"
      className="quorvel-modal"
      renderContent={(content) => (
        <DialogLayout
          title={<span id={content.titleId}>{title}</span>}
          footer={content.actions}
          close={onCancel}
          closeLabel={t('common.close')}
          busy={content.busy}
        >
          <div id={content.messageId} className="text-muted">
            {message}
          </div>
        </DialogLayout>
      )}
    />
  );
}

/**
 * Both labels are required here because this variant looks up no translated fallback. Without
 * `busy`, only a running `onConfirm` locks the buttons.
 */
interface SimpleConfirmDialogProps extends Omit<ConfirmDialogProps, 'busy'> {
  confirmLabel: string;
  cancelLabel: string;
}

/** The same question with the caller's own words and without a close button. */
export function SimpleConfirmDialog({ onCancel, ...dialog }: SimpleConfirmDialogProps) {
  return (
    <ConfirmDialogBase
      {...dialog}
      onClose={onCancel}
      cancelVariant="subtle"
      overlayClassName="quorvel-modal-overlay"
      className="quorvel-modal"
    />
  );
}
