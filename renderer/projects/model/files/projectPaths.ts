import { encodedName, LEGACY_PROJECT_FILE, METADATA_FOLDER } from './fileNames';
import { joinStorePath } from './paths';

/** Where a project keeps its records, below its root folder. */

const below =
  (...names: string[]) =>
  (root: string) =>
    joinStorePath(root, METADATA_FOLDER, ...names);

export const projectPaths = {
  metadata: below(),
  project: below('project.json'),
  gitignore: below('.gitignore'),
  /** The project's record of earlier versions. */
  legacyProject: (root: string) => joinStorePath(root, LEGACY_PROJECT_FILE),
  folders: below('folders'),
  folder: (root: string, folderId: string) => below('folders', `${encodedName(folderId)}.json`)(root),
  workChannels: below('workchannels'),
  workChannelFolder: (root: string, channelId: string) => below('workchannels', encodedName(channelId))(root),
  workChannel: (root: string, channelId: string) => below('workchannels', encodedName(channelId), 'channel.json')(root),
  plugins: below('plugins'),
  /** The folder of one plugin's history, chat and workspace. */
  plugin: (root: string, pluginType: string) => below('plugins', encodedName(pluginType))(root),
  /** Marks a folder that an import made, until the import is done. */
  importOwner: (root: string) => joinStorePath(root, '.quorvel-import-owner.json'),
};
