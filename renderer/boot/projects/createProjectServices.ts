import type { ApiClient } from '../../core/api/apiClient';
import type { ScopedFileSystem } from '../../core/ports/scopedFileSystem';
import type { AppServices } from '../../core/services';
import { SessionStore } from '../../core/sessionStore';
import { ProjectImportService } from '../../projects/link/projectImportService';
import { ProjectSyncService } from '../../projects/link/projectSyncService';
import type { PluginCatalog } from '../../projects/model/pluginCatalog';
import { ProjectDataRevisionStore } from '../../projects/model/revisionStores';
import type { MemoryCurationSessionRepository } from '../../projects/results/memoryCurationSessionRepository';
import { ProjectConnectionService } from '../../projects/store/projectConnectionService';
import { LibraryCatalog } from '../../projects/vault/libraryCatalog';
import { LocalVault } from '../../projects/vault/localVault';
import { MemoryLocalAssetRepository } from '../../projects/vault/memoryLocalAssetRepository';
import { SimulatedVaultDownloader } from '../../projects/vault/simulatedVaultDownloader';
import type { WithoutHost } from '../../withoutHost';
import { createProjectRepositories, createStoreServices, type ProjectRuntime } from './createProjectRepositories';
import { createRemoteAccessGuard } from './createRemoteAccessGuard';

interface Parts extends Pick<AppServices, 'auth'> {
  withoutHost: WithoutHost | null;
  scopedFs: ScopedFileSystem;
  plugins: PluginCatalog;
  curationSessions: MemoryCurationSessionRepository;
  /** null without the backend. */
  api: ApiClient | null;
  /** For a project that gets a new side on the server. */
  keepHistory(projectId: string): Promise<void>;
}

type StoredProjects = Pick<
  AppServices,
  | 'projects'
  | 'folders'
  | 'workChannels'
  | 'projectFolders'
  | 'projectCovers'
  | 'projectArtifacts'
  | 'projectSync'
  | 'projectImport'
  | 'projectConnection'
  | 'openLocalProjectFolder'
>;

type ProjectServices = StoredProjects &
  Pick<AppServices, 'queue' | 'assets' | 'artifacts' | 'persistCoordinator' | 'localVault' | 'libraryCatalog'>;

/** Everything that the room of the projects has in the application's record. */
export function createProjectServices({
  auth,
  plugins,
  api,
  keepHistory,
  curationSessions,
  withoutHost,
  scopedFs,
}: Parts): ProjectServices {
  const localAssets = new MemoryLocalAssetRepository();
  const runtime = { scopedFs, memory: withoutHost?.createMemoryRecords([localAssets, curationSessions]) };
  const stores = createStoreServices(runtime);
  return {
    ...createStoredProjects(runtime, { plugins, api, keepHistory }),
    ...stores,
    // The library of ready-made assets, and the vault with those that were downloaded.
    libraryCatalog: new LibraryCatalog(auth),
    localVault: new LocalVault(localAssets, new SimulatedVaultDownloader(), stores.queue),
  };
}

/** The projects of this computer and, with the backend, their side on the server. */
function createStoredProjects(
  runtime: ProjectRuntime,
  { plugins, api, keepHistory }: Pick<Parts, 'plugins' | 'api' | 'keepHistory'>,
): StoredProjects {
  const {
    projectImportTransaction: imports,
    localProjectConnection: connection,
    openCarriedFolder,
    desktopProjectOps,
    ...repositories
  } = createProjectRepositories(runtime);
  const onProjectsChanged = () => ProjectDataRevisionStore.getState().bump();
  const local: StoredProjects = {
    ...repositories,
    ...desktopProjectOps,
    projectConnection:
      connection &&
      imports &&
      // Over the unguarded projects: a link that this account may not see needs its server project all the same.
      new ProjectConnectionService({ connection, imports, projects: repositories.projects, api, onProjectsChanged }),
  };
  if (!api) return local;

  const session = () => SessionStore.getState();
  const guarded = createRemoteAccessGuard({ ...repositories, api, session, onProjectsChanged });
  const link = { ...repositories, ...guarded, api, session, onProjectsChanged };
  return {
    ...local,
    ...guarded,
    projectSync: new ProjectSyncService({ ...link, keepHistory, storedWorkChannels: repositories.workChannels }),
    projectImport:
      imports && openCarriedFolder && new ProjectImportService({ ...link, plugins, imports, openCarriedFolder }),
  };
}
