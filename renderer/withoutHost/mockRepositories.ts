// The records of projects, and the repositories over them.
import type { Artifact } from '../projects/model/artifact';
import type { Asset } from '../projects/model/asset';
import type { Folder } from '../projects/model/folder';
import type { Project } from '../projects/model/project';
import type { QueueJob } from '../projects/model/queueJob';
import type {
  ArtifactRepository,
  AssetRepository,
  FolderRepository,
  JobQueue,
  ProjectRepository,
  WorkChannelRepository,
} from '../projects/model/repositories';
import { upsertById } from '../projects/model/upsertById';
import type { WorkChannel } from '../projects/model/workChannel';
import { DEMO_ASSETS, DEMO_FOLDERS, DEMO_JOBS, DEMO_PROJECTS, DEMO_WORK_CHANNELS } from './demoContent';

/** Lives as long as the page, and starts with the demo content. */
export class MockDatabase {
  projects = [...DEMO_PROJECTS];
  folders = [...DEMO_FOLDERS];
  workChannels = [...DEMO_WORK_CHANNELS];
  assets = [...DEMO_ASSETS];
  queue = [...DEMO_JOBS];
  artifacts: Artifact[] = [];
}

const ofProject = (projectId: string) => (record: { projectId?: string }) => record.projectId === projectId;

const ofProjectPlugin =
  (projectId: string, pluginType: string) => (record: { projectId?: string; pluginType?: string }) =>
    record.projectId === projectId && record.pluginType === pluginType;

const withId = (id: string) => (record: { id: string }) => record.id === id;

/** Records of projects outside of the database. */
export interface ProjectRecords {
  deleteByProject(projectId: string): void;
}

export class MockProjectRepository implements ProjectRepository {
  constructor(
    private readonly db: MockDatabase,
    private readonly others: readonly ProjectRecords[] = [],
  ) {}

  async list(): Promise<Project[]> {
    return [...this.db.projects];
  }

  async getById(id: string): Promise<Project | null> {
    return this.db.projects.find(withId(id)) ?? null;
  }

  async save(project: Project): Promise<Project> {
    return upsertById(this.db.projects, project);
  }

  async delete(id: string): Promise<void> {
    const { db } = this;
    const withoutProject = <T extends { projectId?: string }>(records: T[]) =>
      records.filter((record) => record.projectId !== id);
    db.projects = db.projects.filter((project) => project.id !== id);
    db.folders = withoutProject(db.folders);
    db.workChannels = withoutProject(db.workChannels);
    db.assets = withoutProject(db.assets);
    db.queue = withoutProject(db.queue);
    for (const records of this.others) records.deleteByProject(id);
  }
}

export class MockFolderRepository implements FolderRepository {
  constructor(private readonly db: MockDatabase) {}

  async listByProject(projectId: string): Promise<Folder[]> {
    return this.db.folders.filter(ofProject(projectId));
  }

  async save(folder: Folder): Promise<Folder> {
    return upsertById(this.db.folders, folder);
  }
}

export class MockWorkChannelRepository implements WorkChannelRepository {
  constructor(private readonly db: MockDatabase) {}

  async listByProject(projectId: string): Promise<WorkChannel[]> {
    return this.db.workChannels.filter(ofProject(projectId));
  }

  async listByFolder(folderId: string): Promise<WorkChannel[]> {
    return this.db.workChannels.filter((channel) => channel.folderId === folderId);
  }

  async listAtProjectRoot(projectId: string): Promise<WorkChannel[]> {
    return (await this.listByProject(projectId)).filter(({ folderId }) => folderId === null);
  }

  async getById(id: string): Promise<WorkChannel | null> {
    return this.db.workChannels.find(withId(id)) ?? null;
  }

  async save(channel: WorkChannel): Promise<WorkChannel> {
    return upsertById(this.db.workChannels, channel);
  }

  async delete(id: string): Promise<void> {
    this.db.workChannels = this.db.workChannels.filter((channel) => channel.id !== id);
  }
}

export class MockQueueRepository implements JobQueue {
  constructor(private readonly db: MockDatabase) {}

  async list(): Promise<QueueJob[]> {
    return [...this.db.queue];
  }

  async listByProject(projectId: string): Promise<QueueJob[]> {
    return this.db.queue.filter(ofProject(projectId));
  }

  async save(job: QueueJob): Promise<QueueJob> {
    return upsertById(this.db.queue, job);
  }
}

export class MockAssetRepository implements AssetRepository {
  constructor(private readonly db: MockDatabase) {}

  async listByProject(projectId: string): Promise<Asset[]> {
    return this.db.assets.filter(ofProject(projectId));
  }
}

export class MemoryArtifactRepository implements ArtifactRepository {
  constructor(private readonly db: MockDatabase) {}

  async listByProjectPlugin(projectId: string, pluginType: string): Promise<Artifact[]> {
    return this.db.artifacts.filter(ofProjectPlugin(projectId, pluginType));
  }

  async save(artifact: Artifact): Promise<Artifact> {
    return upsertById(this.db.artifacts, artifact);
  }
}
