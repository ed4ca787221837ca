/**
 * The local projects: a list in the user-data folder (`ProjectIndex`), the records in each project's own folder
 * (`ProjectFolderStore`), the repositories over both, and the operations that lose nothing when they are cut off
 * (`ProjectImportTransaction`, `LocalProjectConnection`).
 */
import type { ScopedFileSystem } from '../../core/ports/scopedFileSystem';
import { SessionStore } from '../../core/sessionStore';
import { TaskChains } from '../../projects/model/files/taskChains';
import type { OpenCarriedFolder } from '../../projects/model/projectServices';
import { afterRecovery } from '../../projects/store/afterRecovery';
import { LocalFolderRepository } from '../../projects/store/localFolderRepository';
import { LocalLegacyWorkChannelRepository } from '../../projects/store/localLegacyWorkChannelRepository';
import { LocalProjectConnection } from '../../projects/store/localProjectConnection';
import { LocalProjectFolders } from '../../projects/store/localProjectFolders';
import { LocalProjectRepository } from '../../projects/store/localProjectRepository';
import { openCarriedFolder, openLocalProjectFolder } from '../../projects/store/openLocalProjectFolder';
import { ProjectFolderStore } from '../../projects/store/projectFolderStore';
import { ProjectImportTransaction } from '../../projects/store/projectImportTransaction';
import { ProjectIndex } from '../../projects/store/projectIndex';

export function createLocalRepositories(fs: ScopedFileSystem) {
  const index = new ProjectIndex(fs);
  const store = new ProjectFolderStore(fs);
  const turns = new TaskChains();
  const folders = new LocalFolderRepository(index, store, turns);
  const workChannels = new LocalLegacyWorkChannelRepository(index, store, turns);
  const caches = [folders, workChannels];
  SessionStore.subscribe((next, previous) => {
    if (next.sessionEpoch === previous.sessionEpoch) return;
    // The next account may have another copy of a project in the same place.
    for (const cache of caches) cache.invalidateAll();
  });
  const imports = new ProjectImportTransaction(fs, index, store);
  const connection = new LocalProjectConnection({ fs, index, store, caches, imports, turns });
  const projects = new LocalProjectRepository(index, store, turns);
  const parts = { fs, index, store, caches, connection, turns };
  return {
    projects: afterRecovery(projects, connection),
    folders,
    workChannels,
    projectFolders: new LocalProjectFolders({ index, projects, caches, connection, turns }),
    projectImportTransaction: imports,
    localProjectConnection: connection,
    openCarriedFolder: (...folder: Parameters<OpenCarriedFolder>) => openCarriedFolder(parts, ...folder),
    desktopProjectOps: { openLocalProjectFolder: () => openLocalProjectFolder(parts) },
  };
}
