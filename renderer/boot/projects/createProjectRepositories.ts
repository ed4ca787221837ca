import type { ScopedFileSystem } from '../../core/ports/scopedFileSystem';
import type { AppServices } from '../../core/services';
import { ProjectCoverStore } from '../../projects/covers/projectCoverStore';
import type {
  OpenCarriedFolder,
  OpenProjectFolder,
  ProjectArtifacts,
  ProjectCovers,
  ProjectFolders,
} from '../../projects/model/projectServices';
import type { FolderRepository, ProjectRepository, WorkChannelRepository } from '../../projects/model/repositories';
import { ArtifactPersistCoordinator } from '../../projects/results/artifactPersistCoordinator';
import { FileArtifactRepository } from '../../projects/results/fileArtifactRepository';
import { FileJobQueue } from '../../projects/results/fileJobQueue';
import type { LocalProjectConnection } from '../../projects/store/localProjectConnection';
import { ProjectArtifactLister } from '../../projects/store/projectArtifactLister';
import type { ProjectImportTransaction } from '../../projects/store/projectImportTransaction';
import type { WithoutHost } from '../../withoutHost';
import { createLocalRepositories } from './createLocalRepositories';

interface RuntimeRepositories {
  projects: ProjectRepository;
  folders: FolderRepository;
  workChannels: WorkChannelRepository;
  /** The optional ones exist with local projects only. */
  projectFolders?: ProjectFolders;
  projectImportTransaction?: ProjectImportTransaction;
  localProjectConnection?: LocalProjectConnection;
  openCarriedFolder?: OpenCarriedFolder;
  /** The services that exist with local projects only. */
  desktopProjectOps: { openLocalProjectFolder?: OpenProjectFolder };
}

interface ProjectRepositories extends RuntimeRepositories {
  projectCovers: ProjectCovers;
  projectArtifacts: ProjectArtifacts;
}

export interface ProjectRuntime {
  scopedFs: ScopedFileSystem;
  /** Where there are no folders on this computer: records that last as long as the page. */
  memory?: ReturnType<WithoutHost['createMemoryRecords']>;
}

export function createProjectRepositories({ scopedFs, memory }: ProjectRuntime): ProjectRepositories {
  const repositories: RuntimeRepositories = memory
    ? {
        projects: memory.projects,
        folders: memory.folders,
        workChannels: memory.workChannels,
        desktopProjectOps: {},
      }
    : createLocalRepositories(scopedFs);
  return {
    ...repositories,
    projectCovers: new ProjectCoverStore(),
    projectArtifacts: new ProjectArtifactLister(scopedFs, repositories.workChannels),
  };
}

/** Jobs and artifacts. */
export function createStoreServices({
  scopedFs,
  memory,
}: ProjectRuntime): Pick<AppServices, 'queue' | 'assets' | 'artifacts' | 'persistCoordinator'> {
  const artifacts = memory?.artifacts ?? new FileArtifactRepository(scopedFs);
  return {
    queue: memory?.queue ?? new FileJobQueue(scopedFs),
    // Nothing makes assets yet.
    assets: memory?.assets ?? { listByProject: async () => [] },
    artifacts,
    persistCoordinator: new ArtifactPersistCoordinator({ scopedFs, artifacts }),
  };
}
