import type { ScopedFileSystem } from '../../core/ports/scopedFileSystem';
import { ProjectCoverStore } from '../../projects/covers/projectCoverStore';
import { LocalStorageProjectsStore } from '../../projects/memory/localStorageProjectsStore';
import type { MockDatabase } from '../../projects/memory/mockDatabase';
import {
  MockFolderRepository,
  MockProjectRepository,
  MockWorkChannelRepository,
  type ProjectRecords,
} from '../../projects/memory/mockRepositories';
import { PersistedMockProjectRepository } from '../../projects/memory/persistedMockProjectRepository';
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
import { createLocalRepositories } from './createLocalRepositories';

const STORAGE_KEY = 'quorvel_mock_db_v1';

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
  /** Whether projects lie in folders on this computer; if not, they last as long as the page. */
  useDesktop: boolean;
  scopedFs: ScopedFileSystem;
  /** What there is without the desktop shell. */
  database: MockDatabase;
}

export function createProjectRepositories(
  { useDesktop, scopedFs, database }: ProjectRuntime,
  otherRecords: readonly ProjectRecords[] = [],
): ProjectRepositories {
  const repositories = useDesktop
    ? createLocalRepositories(scopedFs)
    : createMemoryRepositories(database, otherRecords);
  return {
    ...repositories,
    projectCovers: new ProjectCoverStore(),
    projectArtifacts: new ProjectArtifactLister(scopedFs, repositories.workChannels),
  };
}

function createMemoryRepositories(
  database: MockDatabase,
  otherRecords: readonly ProjectRecords[],
): RuntimeRepositories {
  return {
    projects: new PersistedMockProjectRepository(
      new MockProjectRepository(database, otherRecords),
      new LocalStorageProjectsStore(STORAGE_KEY),
    ),
    folders: new MockFolderRepository(database),
    workChannels: new MockWorkChannelRepository(database),
    desktopProjectOps: {},
  };
}
