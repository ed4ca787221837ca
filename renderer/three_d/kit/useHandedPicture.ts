import { useEffect } from 'react';
import { useServices } from '../../core/services';
import { useInQueueStore } from '../../plugins/handoff/handOffStores';
import { readOutputPicture } from '../../plugins/media/pictures/readPicture';
import type { ProjectPluginContext } from '../../plugins/workspaces/projectPluginContext';

/** Takes the picture that another plugin has sent here. */
export function useHandedPicture(
  { projectId, pluginType }: ProjectPluginContext,
  setFile: (file: File) => Promise<void>,
): void {
  const { remoteAssets, scopedFs } = useServices();
  const pending = useInQueueStore((state) => state.pending);
  useEffect(() => {
    if (pending?.projectId !== projectId || pending.pluginType !== pluginType) return;
    const output = useInQueueStore.getState().consume(projectId, pluginType);
    if (!output) return;
    readOutputPicture({ remoteAssets, scopedFs }, output).then(setFile, (error: unknown) =>
      console.warn('Could not load the selected image for 3D generation.', error),
    );
  }, [pending, projectId, pluginType, remoteAssets, scopedFs, setFile]);
}
