import { type ReactNode, useState } from 'react';
import { ConfirmDialog } from '../../../ui';

interface RemovalDialogProps {
  /** Also the text of the button that does it. */
  title: string;
  message: ReactNode;
  /** Closes the dialog after a success; a failure is shown in it. */
  onConfirm: () => Promise<void>;
  onClose: () => void;
}

/** Asks before a project is deleted somewhere, or disconnected. */
export function RemovalDialog({ title, message, onConfirm, onClose }: RemovalDialogProps) {
  const [busy, setBusy] = useState(false);

  const confirm = async () => {
    setBusy(true);
    try {
      await onConfirm();
    } finally {
      setBusy(false);
    }
  };

  return (
    <ConfirmDialog
      open
      tone="danger"
      title={title}
      confirmLabel={title}
      message={message}
      busy={busy}
      onConfirm={confirm}
      onCancel={onClose}
    />
  );
}
