import { SessionEndStore } from '../../core/guards/sessionEnd';
import { useCodeEditorGuard } from '../../core/guards/useCodeEditorGuard';
import { useTranslation } from '../../text';
import { failureText, UnsavedChangesDialog } from '../../ui';

/** Asks about unsaved code files before a navigation goes on. */
export function CodeUnsavedChangesPrompt() {
  const { t } = useTranslation();
  const hasSessionEnded = SessionEndStore(({ leave }) => leave !== null);
  const guard = useCodeEditorGuard();
  const names = guard.promptOpen ? (guard.handlers?.getDirtyNames() ?? []) : [];
  return (
    <UnsavedChangesDialog
      open={guard.promptOpen}
      fileName={names.length === 1 ? (names[0] ?? null) : null}
      fileCount={names.length}
      reason={hasSessionEnded ? t('sessionEnd.reason') : null}
      busy={guard.saving}
      error={guard.saveError && failureText(guard.saveError)}
      onSave={() => void guard.confirmSave()}
      onDiscard={guard.confirmDiscard}
      onCancel={guard.cancelPrompt}
    />
  );
}
