import { NavigationStore } from '../../core/routes/navigationStore';
import { useServices } from '../../core/services';
import type { MediaHistoryEntry } from '../../projects/model/mediaHistory';
import { ProjectDataRevisionStore } from '../../projects/model/revisionStores';
import { useTranslation } from '../../text';
import { spriteEditorHandoffStore } from '../handoff/handOffStores';
import { resolveProjectPluginContext } from '../workspaces/projectPluginContext';

const SPRITE_EDITOR = 'sprite.sprite_editor';

/** Opens an entry in the project's sprite editor. */
export function useOpenInSpriteEditor(projectId: string, onError: (message: string) => void) {
  const services = useServices();
  const { t } = useTranslation();
  return async (entry: MediaHistoryEntry): Promise<void> => {
    const handoff = spriteEditorHandoffStore.getState();
    try {
      const { scopeKey } = await resolveProjectPluginContext(services, { projectId, pluginType: SPRITE_EDITOR });
      handoff.stash({ pluginWorkspaceKey: scopeKey, entry });
      ProjectDataRevisionStore.getState().bump();
      NavigationStore.getState().openProjectPlugin(projectId, SPRITE_EDITOR);
    } catch (error) {
      console.warn('Could not open the Sprite Editor.', error);
      handoff.clear();
      onError(t('spriteEditor.openFailed'));
    }
  };
}
