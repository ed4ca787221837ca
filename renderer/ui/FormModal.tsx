/*
 * Puts a form, or any other content, into a modal with a header, an optional rail and an optional
 * footer. It keeps no state: the caller owns `open` and `busy`, and reacts to `onClose`.
 */
import { type ReactNode, useId } from 'react';
import { useTranslation } from '../text';
import { classNames } from './classNames';
import { DialogLayout } from './DialogLayout';
import { Modal } from './Modal';

interface FormModalProps {
  open: boolean;
  /**
   * Goes to the modal and to the header's close button, so Escape, the overlay and the button all
   * end in this one callback.
   */
  onClose: () => void;
  /** Nothing closes the dialog while this is set. */
  busy?: boolean;
  title: ReactNode;
  subtitle?: ReactNode;
  /** `default` is the form width; everything else the compact one. */
  size?: 'default' | 'compact';
  /**
   * Submit and cancel buttons belong here; `busy` is not passed on to them.
   */
  footer?: ReactNode;
  rail?: ReactNode;
  children?: ReactNode;
}

export function FormModal({
  open,
  onClose,
  busy,
  title,
  subtitle,
  size = 'default',
  footer,
  rail,
  children,
}: FormModalProps) {
  const { t } = useTranslation();
  // Unique for each mounted dialog, so the modal's label can't point at the title of another one.
  const titleId = useId();
  return (
    <Modal
      open={open}
      onClose={onClose}
      busy={busy}
      labelledBy={titleId}
      overlayClassName="quorvel-modal-overlay"
      className={classNames('quorvel-modal', size === 'default' ? 'quorvel-modal--form' : 'quorvel-modal--compact')}
    >
      <DialogLayout
        title={<span id={titleId}>{title}</span>}
        description={subtitle}
        footer={footer}
        rail={rail}
        close={onClose}
        closeLabel={t('common.close')}
        busy={busy}
      >
        {children}
      </DialogLayout>
    </Modal>
  );
}
