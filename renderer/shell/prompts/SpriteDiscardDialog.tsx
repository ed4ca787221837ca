import { usePluginWorkspaceGuard } from '../../core/guards/usePluginWorkspaceGuard';
import { useTranslation } from '../../text';
import { ConfirmDialog } from '../../ui';

/** Asks whether to leave the sprite editor without saving. */
export function SpriteDiscardDialog() {
  const { t } = useTranslation();
  const { promptOpen, confirmDiscard, cancelPrompt } = usePluginWorkspaceGuard();
  return (
    <ConfirmDialog
      open={promptOpen}
      tone="danger"
      title={t('spriteEditor.discardTitle')}
      message={t('spriteEditor.discardMessage')}
      confirmLabel={t('spriteEditor.discard')}
      onConfirm={confirmDiscard}
      onCancel={cancelPrompt}
    />
  );
}
