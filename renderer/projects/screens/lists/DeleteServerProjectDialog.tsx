import { useState } from 'react';
import { useServices } from '../../../app/core/services';
import { ConfirmDialog } from '../../../app/ui';
import { useTranslation } from '../../../text';
import { useFailureText } from '../hooks/useFailureText';

interface DeleteServerProjectDialogProps {
  remoteProjectId: number;
  name: string;
  onClose: () => void;
  /** The project is gone; what this gives is waited for. */
  onDeleted: () => Promise<unknown>;
}

/** Asks before a project is deleted on the server, and shows why it can't be. */
export function DeleteServerProjectDialog({
  remoteProjectId,
  name,
  onClose,
  onDeleted,
}: DeleteServerProjectDialogProps) {
  const { t } = useTranslation();
  const { projectConnection } = useServices();
  const failureText = useFailureText();
  const [busy, setBusy] = useState(false);
  const title = t('projects.deleteCloud');

  const confirm = async () => {
    if (!projectConnection) return;
    setBusy(true);
    try {
      await projectConnection.deleteRemote(remoteProjectId);
      onClose();
      await onDeleted();
    } catch (failure) {
      throw new Error(failureText(failure));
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
      message={t('projects.deleteCloudConfirm', { name })}
      onCancel={onClose}
      busy={busy}
      onConfirm={confirm}
    />
  );
}
