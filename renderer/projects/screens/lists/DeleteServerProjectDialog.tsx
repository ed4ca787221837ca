import { useServices } from '../../../core/services';
import { useTranslation } from '../../../text';
import { RemovalDialog } from '../dialogs/RemovalDialog';

interface DeleteServerProjectDialogProps {
  remoteProjectId: number;
  name: string;
  onClose: () => void;
  /** The project is gone; what this gives is waited for. */
  onDeleted: () => Promise<unknown>;
}

/** Deletes a project on the server. */
export function DeleteServerProjectDialog({
  remoteProjectId,
  name,
  onClose,
  onDeleted,
}: DeleteServerProjectDialogProps) {
  const { t } = useTranslation();
  const { projectConnection } = useServices();
  return (
    <RemovalDialog
      title={t('projects.deleteCloud')}
      message={t('projects.deleteCloudConfirm', { name })}
      onConfirm={async () => {
        if (!projectConnection) return;
        await projectConnection.deleteRemote(remoteProjectId);
        onClose();
        await onDeleted();
      }}
      onClose={onClose}
    />
  );
}
