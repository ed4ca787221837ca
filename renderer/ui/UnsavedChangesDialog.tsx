import { useTranslation } from '../text';
import { Button } from './Button';
import { FormModal } from './FormModal';

const TEXTS = {
  close: {
    title: 'code.saveChanges',
    body: 'code.unsavedBody',
    cancel: 'common.cancel',
    discard: 'code.dontSave',
    save: 'common.save',
  },
  applyPatch: {
    title: 'code.patchUnsavedTitle',
    body: 'code.patchUnsavedBody',
    cancel: 'code.cancelPatch',
    discard: 'code.discardAndApplyPatch',
    save: 'code.saveAndApplyPatch',
  },
};

interface UnsavedChangesDialogProps {
  open: boolean;
  /** The file's name when there is only one. */
  fileName: string | null;
  fileCount: number;
  /** What needs the files saved or discarded first: leaving them, or a patch of the agent that changes them too. */
  mode?: keyof typeof TEXTS;
  /** Why the files have to be left, where people haven't asked for it. */
  reason?: string | null;
  /** The files are being saved. Cancelling stays possible. */
  busy?: boolean;
  /** Why the last save failed. */
  error?: string | null;
  onSave: () => void;
  onDiscard: () => void;
  onCancel: () => void;
}

export function UnsavedChangesDialog({
  open,
  fileName,
  fileCount,
  mode = 'close',
  reason,
  busy = false,
  error,
  onSave,
  onDiscard,
  onCancel,
}: UnsavedChangesDialogProps) {
  const { t } = useTranslation();
  const texts = TEXTS[mode];
  const subject =
    fileCount === 1 && fileName
      ? t('code.subjectFile', { name: fileName })
      : t('code.subjectFiles', { count: fileCount });
  return (
    <FormModal
      open={open}
      onClose={onCancel}
      title={t(texts.title)}
      footer={
        <>
          <Button variant="ghost" disabled={busy} onClick={onCancel}>
            {t(texts.cancel)}
          </Button>
          <Button variant="subtle" disabled={busy} onClick={onDiscard}>
            {t(texts.discard)}
          </Button>
          <Button busy={busy} busyLabel={t('common.saving')} onClick={onSave}>
            {t(texts.save)}
          </Button>
        </>
      }
    >
      {reason && <p className="mb-2">{reason}</p>}
      <p className="break-words text-muted">{t(texts.body, { subject })}</p>
      {error && (
        <p role="alert" className="mt-3 break-words text-label text-danger">
          {error}
        </p>
      )}
    </FormModal>
  );
}
