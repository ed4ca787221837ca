import type { ScopedFileSystem } from '../../core/ports/scopedFileSystem';
import { LocalStorageProjectsStore } from '../memory/localStorageProjectsStore';
import { mockDatabase } from '../memory/mockDatabase';
import { MockFolderRepository, MockProjectRepository, MockWorkChannelRepository } from '../memory/mockRepositories';
import { PersistedMockProjectRepository } from '../memory/persistedMockProjectRepository';
import { ProjectCoverStore } from '../memory/projectCoverStore';
import type { Project } from '../model/project';
import type { ProjectArtifacts, ProjectCovers } from '../model/projectServices';
import type { FolderRepository, ProjectRepository, WorkChannelRepository } from '../model/repositories';
import type { LocalProjectConnection } from './localProjectConnection';
import { createLocalRepositories } from './localRepositories';
import { ProjectArtifactLister } from './projectArtifactLister';
import type { ProjectImportTransaction } from './projectImportTransaction';

const STORAGE_KEY = 'quorvel_mock_db_v1';

interface RuntimeRepositories {
  projects: ProjectRepository;
  folders: FolderRepository;
  workChannels: WorkChannelRepository;
  /** With local projects. */
  projectImportTransaction?: ProjectImportTransaction;
  /** With local projects. */
  localProjectConnection?: LocalProjectConnection;
  /** The services that exist with local projects only. */
  desktopProjectOps: { openLocalProjectFolder?: () => Promise<Project | null> };
}

interface ProjectRepositories extends RuntimeRepositories {
  projectCovers: ProjectCovers;
  projectArtifacts: ProjectArtifacts;
}

interface Runtime {
  /** Whether projects lie in folders on this computer; if not, they last as long as the page. */
  useDesktop: boolean;
  scopedFs: ScopedFileSystem;
}

export function createProjectRepositories({ useDesktop, scopedFs }: Runtime): ProjectRepositories {
  const repositories = useDesktop ? createLocalRepositories(scopedFs) : createMemoryRepositories();
  return {
    ...repositories,
    projectCovers: new ProjectCoverStore(),
    projectArtifacts: new ProjectArtifactLister(scopedFs, repositories.workChannels),
  };
}

function createMemoryRepositories(): RuntimeRepositories {
  return {
    projects: new PersistedMockProjectRepository(
      new MockProjectRepository(mockDatabase),
      new LocalStorageProjectsStore(STORAGE_KEY),
    ),
    folders: new MockFolderRepository(mockDatabase),
    workChannels: new MockWorkChannelRepository(mockDatabase),
    desktopProjectOps: {},
  };
}
