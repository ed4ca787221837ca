import type { ScopedFileSystem } from '../../core/ports/scopedFileSystem';
import { ProjectCoverStore } from '../../projects/covers/projectCoverStore';
import type {
  OpenCarriedFolder,
  OpenProjectFolder,
  ProjectArtifacts,
  ProjectCovers,
  ProjectFolders,
} from '../../projects/model/projectServices';
import type { FolderRepository, ProjectRepository, WorkChannelRepository } from '../../projects/model/repositories';
import type { LocalProjectConnection } from '../../projects/store/localProjectConnection';
import { ProjectArtifactLister } from '../../projects/store/projectArtifactLister';
import type { ProjectImportTransaction } from '../../projects/store/projectImportTransaction';
import type { StandIns } from '../standIns';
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
  memory?: ReturnType<NonNullable<StandIns>['createMemoryRecords']>;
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
