/**
 * The local projects: a list in the user-data folder (`ProjectIndex`), the records in each project's own folder
 * (`ProjectFolderStore`), the repositories over both, and the operations that lose nothing when they are cut off
 * (`ProjectImportTransaction`, `LocalProjectConnection`).
 */
import type { ScopedFileSystem } from '../../app/core/ports/scopedFileSystem';
import { TaskChains } from '../model/files/taskChains';
import type { Project } from '../model/project';
import type { ProjectArtifacts, ProjectCovers } from '../model/projectServices';
import type { FolderRepository, ProjectRepository, WorkChannelRepository } from '../model/repositories';
import { LocalFolderRepository } from './localFolderRepository';
import { LocalLegacyWorkChannelRepository } from './localLegacyWorkChannelRepository';
import { LocalProjectConnection } from './localProjectConnection';
import { LocalProjectRepository } from './localProjectRepository';
import { openLocalProjectFolder } from './openLocalProjectFolder';
import { ProjectArtifactLister } from './projectArtifactLister';
import { ProjectFolderStore } from './projectFolderStore';
import { ProjectImportTransaction } from './projectImportTransaction';
import { ProjectIndex } from './projectIndex';

interface ProjectRepositories {
  projects: ProjectRepository;
  folders: FolderRepository;
  workChannels: WorkChannelRepository;
  projectCovers: ProjectCovers;
  projectArtifacts: ProjectArtifacts;
  /** With local projects. */
  projectImportTransaction?: ProjectImportTransaction;
  /** With local projects. */
  localProjectConnection?: LocalProjectConnection;
  /** Services that exist with local projects only. */
  desktopProjectOps: { openLocalProjectFolder?: () => Promise<Project | null> };
}

interface Runtime {
  /** Whether projects lie in folders on this computer. */
  useDesktop: boolean;
  scopedFs: ScopedFileSystem;
}

export function createProjectRepositories({ useDesktop, scopedFs }: Runtime): ProjectRepositories {
  const repositories = useDesktop ? localRepositories(scopedFs) : memoryRepositories();
  return {
    ...repositories,
    projectCovers: new ProjectCoverStore(),
    projectArtifacts: new ProjectArtifactLister(scopedFs, repositories.workChannels),
  };
}

type RuntimeRepositories = Omit<ProjectRepositories, 'projectCovers' | 'projectArtifacts'>;

function localRepositories(fs: ScopedFileSystem): RuntimeRepositories {
  const index = new ProjectIndex(fs);
  const store = new ProjectFolderStore(fs);
  const turns = new TaskChains();
  const projects = new LocalProjectRepository(index, store, turns);
  const folders = new LocalFolderRepository(index, store, turns);
  const workChannels = new LocalLegacyWorkChannelRepository(index, store, turns);
  const imports = new ProjectImportTransaction(fs, index, store);
  const caches = [folders, workChannels];
  const connection = new LocalProjectConnection({ fs, index, store, caches, imports, turns });
  return {
    projects: afterRecovery(projects, connection),
    folders,
    workChannels,
    projectImportTransaction: imports,
    localProjectConnection: connection,
    desktopProjectOps: {
      openLocalProjectFolder: () => openLocalProjectFolder({ fs, index, store, caches, connection, turns }),
    },
  };
}

/** An interrupted disconnect is settled before anybody reads or changes a project. */
function afterRecovery(projects: ProjectRepository, connection: LocalProjectConnection): ProjectRepository {
  const recovered = async () => {
    await connection.recover();
    return projects;
  };
  return {
    list: async () => (await recovered()).list(),
    getById: async (id) => (await recovered()).getById(id),
    save: async (project) => (await recovered()).save(project),
    delete: async (id) => (await recovered()).delete(id),
  };
}
