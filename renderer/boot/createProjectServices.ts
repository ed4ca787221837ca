import type { ApiClient } from '../core/api/apiClient';
import type { ScopedFileSystem } from '../core/ports/scopedFileSystem';
import type { AppServices } from '../core/services';
import { SessionStore } from '../core/sessionStore';
import { createRemoteAccessGuard } from '../projects/link/createRemoteAccessGuard';
import { ProjectImportService } from '../projects/link/projectImportService';
import { ProjectSyncService } from '../projects/link/projectSyncService';
import type { PluginCatalog } from '../projects/model/pluginCatalog';
import { ProjectDataRevisionStore } from '../projects/model/revisionStores';
import { createProjectRepositories } from '../projects/store/createProjectRepositories';
import { ProjectConnectionService } from '../projects/store/projectConnectionService';

interface Parts {
  useDesktop: boolean;
  scopedFs: ScopedFileSystem;
  plugins: PluginCatalog;
  /** null without the backend. */
  api: ApiClient | null;
}

type ProjectServices = Pick<
  AppServices,
  | 'projects'
  | 'folders'
  | 'workChannels'
  | 'projectCovers'
  | 'projectArtifacts'
  | 'projectSync'
  | 'projectImport'
  | 'projectConnection'
  | 'openLocalProjectFolder'
>;

/** The projects of this computer and, with the backend, their side on the server. */
export function createProjectServices({ useDesktop, scopedFs, plugins, api }: Parts): ProjectServices {
  const {
    projectImportTransaction: imports,
    localProjectConnection: connection,
    desktopProjectOps,
    ...repositories
  } = createProjectRepositories({ useDesktop, scopedFs });
  const onProjectsChanged = () => ProjectDataRevisionStore.getState().bump();
  const local: ProjectServices = {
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
  const guarded = createRemoteAccessGuard({ ...repositories, api, session });
  const link = { ...repositories, ...guarded, api, session, onProjectsChanged };
  return {
    ...local,
    ...guarded,
    projectSync: new ProjectSyncService(link),
    projectImport: imports && new ProjectImportService({ ...link, plugins, imports }),
  };
}
