import type { Artifact } from './artifact';
import type { Asset } from './asset';
import type { CurationSession } from './curationSession';
import type { Folder } from './folder';
import type { Project } from './project';
import type { QueueJob } from './queueJob';
import type { WorkChannel } from './workChannel';

/** Where the records are kept. Saving replaces the record with the same id and gives the record as it was stored. */

export interface ProjectListOptions {
  /** With those whose folder can't be reached, as they were last seen. */
  includeUnreachable?: boolean;
}

export interface ProjectRepository {
  list(options?: ProjectListOptions): Promise<Project[]>;
  getById(id: string): Promise<Project | null>;
  save(project: Project): Promise<Project>;
  /** With everything that belongs to the project. */
  delete(id: string): Promise<void>;
}

export interface FolderRepository {
  listByProject(projectId: string): Promise<Folder[]>;
  save(folder: Folder): Promise<Folder>;
}

export interface WorkChannelRepository {
  listByProject(projectId: string): Promise<WorkChannel[]>;
  listByFolder(folderId: string): Promise<WorkChannel[]>;
  listAtProjectRoot(projectId: string): Promise<WorkChannel[]>;
  getById(id: string): Promise<WorkChannel | null>;
  save(channel: WorkChannel): Promise<WorkChannel>;
  delete(id: string): Promise<void>;
}

export interface JobQueue {
  /** The jobs of all projects. */
  list(): Promise<QueueJob[]>;
  listByProject(projectId: string): Promise<QueueJob[]>;
  save(job: QueueJob): Promise<QueueJob>;
}

export interface AssetRepository {
  listByProject(projectId: string): Promise<Asset[]>;
}

export interface ArtifactRepository {
  listByProjectPlugin(projectId: string, pluginType: string): Promise<Artifact[]>;
  save(artifact: Artifact): Promise<Artifact>;
}

/** One session for each project plugin: saving replaces it, whatever its id. */
export interface CurationSessionRepository {
  getByProjectPlugin(projectId: string, pluginType: string): Promise<CurationSession | null>;
  getByLegacyChannel(legacyWorkChannelId: string): Promise<CurationSession | null>;
  save(session: CurationSession): Promise<CurationSession>;
}
