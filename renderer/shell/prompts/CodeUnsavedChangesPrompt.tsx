import { useCodeEditorGuard } from '../../core/guards/useCodeEditorGuard';
import { failureText, UnsavedChangesDialog } from '../../ui';

/** Asks about unsaved code files before a navigation goes on. */
export function CodeUnsavedChangesPrompt() {
  const guard = useCodeEditorGuard();
  const names = guard.promptOpen ? (guard.handlers?.getDirtyNames() ?? []) : [];
  return (
    <UnsavedChangesDialog
      open={guard.promptOpen}
      fileName={names.length === 1 ? (names[0] ?? null) : null}
      fileCount={names.length}
      busy={guard.saving}
      error={guard.saveError && failureText(guard.saveError)}
      onSave={() => void guard.confirmSave()}
      onDiscard={guard.confirmDiscard}
      onCancel={guard.cancelPrompt}
    />
  );
}
