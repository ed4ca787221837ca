import { UnsavedChangesDialog } from '../../ui';
import type { OpenCodeFolder } from '../folder/openCodeFolder';
import { useQuestion } from '../model/useQuestion';

/** What becomes of unsaved edits in files that a patch changes? The agent may have made it, or a language server. */
export function PatchQuestion({ folder: { patching } }: { folder: OpenCodeFolder }) {
  const files = useQuestion(patching);
  return (
    <UnsavedChangesDialog
      mode="applyPatch"
      open={files !== null}
      fileName={files?.length === 1 ? (files[0]?.name ?? null) : null}
      fileCount={files?.length ?? 0}
      onSave={() => patching.answer('save')}
      onDiscard={() => patching.answer('discard')}
      onCancel={() => patching.answer('cancel')}
    />
  );
}
