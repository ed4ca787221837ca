import { useEffect } from 'react';
import { useServices } from '../../core/services';
import { useInQueueStore } from '../../plugins/handoff/handOffStores';
import type { ProjectPluginContext } from '../../plugins/workspaces/projectPluginContext';
import type { MediaHistoryOutput } from '../../projects/model/mediaHistory';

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
    const fromDisk = async ({ localPath }: MediaHistoryOutput) => {
      if (!localPath) throw new Error('The picture has no file.');
      const { contentsBase64, mimeHint } = await scopedFs.readFileBase64(localPath);
      return (await fetch(`data:${mimeHint || 'image/png'};base64,${contentsBase64}`)).blob();
    };
    const read = () =>
      output.url ? remoteAssets.readBlob(output.url).catch(() => fromDisk(output)) : fromDisk(output);
    read().then(
      (blob) => setFile(new File([blob], output.name, { type: blob.type || 'image/png' })),
      (error: unknown) => console.warn('Could not load the selected image for 3D generation.', error),
    );
  }, [pending, projectId, pluginType, remoteAssets, scopedFs, setFile]);
}
