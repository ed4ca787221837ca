// The services of this room in the application's record. `boot` builds them; a key with "?" exists only where the
// runtime has local projects or a server.
import type { LibraryCatalogService } from './model/libraryCatalog';
import type { LocalVaultService } from './model/localVault';
import type { MediaHistory } from './model/mediaHistory';
import type { PluginCatalog } from './model/pluginCatalog';
import type {
  OpenProjectFolder,
  PersistCoordinator,
  ProjectArtifacts,
  ProjectConnection,
  ProjectCovers,
  ProjectFolders,
  ProjectImport,
  ProjectSync,
} from './model/projectServices';
import type {
  ArtifactRepository,
  AssetRepository,
  CurationSessionRepository,
  FolderRepository,
  JobQueue,
  ProjectRepository,
  WorkChannelRepository,
} from './model/repositories';

declare module '../core/services' {
  interface AppServices {
    projects: ProjectRepository;
    folders: FolderRepository;
    workChannels: WorkChannelRepository;
    /** With a server. */
    projectSync?: ProjectSync;
    /** With a server and local projects. */
    projectImport?: ProjectImport;
    /** With local projects. */
    projectConnection?: ProjectConnection;
    /** With local projects. */
    projectFolders?: ProjectFolders;
    projectCovers: ProjectCovers;
    projectArtifacts: ProjectArtifacts;
    /** With local projects. */
    openLocalProjectFolder?: OpenProjectFolder;

    queue: JobQueue;
    assets: AssetRepository;
    artifacts: ArtifactRepository;
    persistCoordinator: PersistCoordinator;
    mediaHistory: MediaHistory;

    localVault: LocalVaultService;
    libraryCatalog: LibraryCatalogService;
    curationSessions: CurationSessionRepository;

    /** The room of the plugins provides it; what it must offer to projects stands here. */
    plugins: PluginCatalog;
  }
}
