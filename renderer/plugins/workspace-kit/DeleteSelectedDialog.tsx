import { useTranslation } from '../../text';
import { ConfirmDialog } from '../../ui';

interface DeleteSelectedDialogProps {
  /** How many are to go; 0 asks nothing. */
  count: number;
  busy: boolean;
  onDelete(): Promise<void>;
  onClose(): void;
}

/** Asks before the chosen results of a history are deleted. */
export function DeleteSelectedDialog({ count, busy, onDelete, onClose }: DeleteSelectedDialogProps) {
  const { t } = useTranslation();
  return (
    <ConfirmDialog
      open={count > 0}
      title={t('media.deleteSelected')}
      message={t('media.deleteSelectedConfirm', { count })}
      confirmLabel={t('actions.delete')}
      tone="danger"
      busy={busy}
      onConfirm={async () => {
        await onDelete();
        onClose();
      }}
      onCancel={onClose}
    />
  );
}
