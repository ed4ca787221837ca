/*
 * Saves a chat file by whichever way is open: a browser download outside the desktop app, the
 * plugin's workspace when the project has one, or else a folder that the user picks. Failures
 * reach the caller as a rejected promise.
 */
import { isDesktop } from '../../core/desktopBridge';
import type { PluginWorkspaceProps } from '../../plugins/workspaces/projectPluginContext';
import type { PersistDestination } from '../../projects/model/projectServices';
import { useProjectArtifactSave } from '../../projects/results/useProjectArtifactSave';
import { downloadChatFile } from '../messages/chatFiles';
import type { ChatFile } from '../sessions/chatMessage';

/** Saves a file of the conversation into the project, without a question where the project has a folder. */
export function useSaveChatFile({ channel, plugin }: PluginWorkspaceProps): (file: ChatFile) => Promise<void> {
  const { project, pluginWorkspaceAvailable, browse, save } = useProjectArtifactSave(channel, plugin);
  return async (file) => {
    if (!isDesktop()) return downloadChatFile(file);
    if (!project) throw new Error('Project is not available.');
    let destination: PersistDestination = { kind: 'plugin' };
    if (!pluginWorkspaceAvailable) {
      const dir = await browse();
      // Null means that no folder was picked. The save then ends quietly: the promise resolves, so
      // the caller sees no error.
      if (dir === null) return;
      destination = { kind: 'custom', dir };
    }
    const { name, kind, content: textContents } = file;
    const saved = await save({
      fieldKey: 'document',
      label: name,
      fileName: name,
      kind: kind === 'image' ? 'image' : 'document',
      sourceUrl: '',
      textContents,
      destination,
    });
    // Covers a missing result as well as one without a path.
    if (!saved?.writtenPath) throw new Error('File was not saved.');
  };
}
