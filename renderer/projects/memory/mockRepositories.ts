/** The repositories over `MockDatabase`: of a page without the desktop shell, and of what no runtime keeps in files. */
import type { Artifact } from '../model/artifact';
import type { Asset } from '../model/asset';
import type { CurationSession } from '../model/curationSession';
import type { Folder } from '../model/folder';
import type { LocalVaultAsset } from '../model/localVault';
import type { Project } from '../model/project';
import type { QueueJob } from '../model/queueJob';
import type {
  ArtifactRepository,
  AssetRepository,
  CurationSessionRepository,
  FolderRepository,
  JobQueue,
  ProjectRepository,
  WorkChannelRepository,
} from '../model/repositories';
import type { WorkChannel } from '../model/workChannel';
import { type MockDatabase, upsert, upsertById } from './mockDatabase';

/**
 * A record without a project matches no id, since undefined never equals a string.
 */
const ofProject = (projectId: string) => (record: { projectId?: string }) => record.projectId === projectId;

/**
 * Both have to match: a record that lacks the plugin type isn't found, even when its project is
 * right.
 */
const ofProjectPlugin =
  (projectId: string, pluginType: string) => (record: { projectId?: string; pluginType?: string }) =>
    record.projectId === projectId && record.pluginType === pluginType;

const withId = (id: string) => (record: { id: string }) => record.id === id;

/**
 * Works directly on the lists of the given database. Repositories over the same database therefore
 * see each other's changes at once.
 */
export class MockProjectRepository implements ProjectRepository {
  constructor(private readonly db: MockDatabase) {}

  async list(): Promise<Project[]> {
    // A copy of the list, because `save` writes into the stored array and would otherwise change
    // what a caller holds. The projects in it are the stored objects themselves.
    return [...this.db.projects];
  }

  async getById(id: string): Promise<Project | null> {
    // `find` gives undefined for an unknown id, while callers are promised null.
    return this.db.projects.find(withId(id)) ?? null;
  }

  async save(project: Project): Promise<Project> {
    // Keeps and returns the given object without copying it. A saved project stays at its place in
    // the list, so the order doesn't jump when it is edited.
    return upsertById(this.db.projects, project);
  }

  /**
   * Takes along the records that belong to the project. Nothing is awaited in between, so no other
   * code sees the project gone and its folders still there. An unknown id removes nothing.
   */
  async delete(id: string): Promise<void> {
    const { db } = this;
    // Records without a project stay, such as old curation sessions, because undefined differs
    // from the id. The type parameter lets one function serve lists of different records.
    const withoutProject = <T extends { projectId?: string }>(records: T[]) =>
      records.filter((record) => record.projectId !== id);
    // A project is matched by its own id, the others by their `projectId`.
    db.projects = db.projects.filter((project) => project.id !== id);
    // Each list is replaced by a new array. Code that works on the database must read the field
    // anew and not hold on to an array.
    db.folders = withoutProject(db.folders);
    db.workChannels = withoutProject(db.workChannels);
    db.assets = withoutProject(db.assets);
    db.queue = withoutProject(db.queue);
    db.localAssets = withoutProject(db.localAssets);
    db.curationSessions = withoutProject(db.curationSessions);
  }
}

export class MockFolderRepository implements FolderRepository {
  constructor(private readonly db: MockDatabase) {}

  async listByProject(projectId: string): Promise<Folder[]> {
    // `filter` makes a new array, so no further copy is needed here.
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
    // Goes by the folder alone, without asking for its project. Channels at the root have null
    // here and never match.
    return this.db.workChannels.filter((channel) => channel.folderId === folderId);
  }

  async listAtProjectRoot(projectId: string): Promise<WorkChannel[]> {
    // Of the demo project 'prj_skyforge', this leaves the one channel that lies in no folder.
    return (await this.listByProject(projectId)).filter(({ folderId }) => folderId === null);
  }

  async getById(id: string): Promise<WorkChannel | null> {
    return this.db.workChannels.find(withId(id)) ?? null;
  }

  async save(channel: WorkChannel): Promise<WorkChannel> {
    return upsertById(this.db.workChannels, channel);
  }

  async delete(id: string): Promise<void> {
    // An unknown id is no error; the list then keeps its contents.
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
    // A job saved again with new progress replaces its earlier state and keeps its place in the
    // queue.
    return upsertById(this.db.queue, job);
  }
}

/** Serves every runtime: nothing makes assets yet. */
export class MockAssetRepository implements AssetRepository {
  /**
   * Reading is all it offers; the assets come from the demo content.
   */
  constructor(private readonly db: MockDatabase) {}

  async listByProject(projectId: string): Promise<Asset[]> {
    return this.db.assets.filter(ofProject(projectId));
  }
}

export class MemoryArtifactRepository implements ArtifactRepository {
  constructor(private readonly db: MockDatabase) {}

  async listByProjectPlugin(projectId: string, pluginType: string): Promise<Artifact[]> {
    // Gives them in the order in which they were first saved, as saving one again doesn't move it.
    return this.db.artifacts.filter(ofProjectPlugin(projectId, pluginType));
  }

  async save(artifact: Artifact): Promise<Artifact> {
    return upsertById(this.db.artifacts, artifact);
  }
}

/** The assets of the local vault, in every runtime. */
export class MemoryLocalAssetRepository {
  constructor(private readonly db: MockDatabase) {}

  async listAll(): Promise<LocalVaultAsset[]> {
    // Copied for the same reason as the project list: `save` changes the stored array in place.
    return [...this.db.localAssets];
  }

  async listByProject(projectId: string): Promise<LocalVaultAsset[]> {
    return this.db.localAssets.filter(ofProject(projectId));
  }

  async listByProjectPlugin(projectId: string, pluginType: string): Promise<LocalVaultAsset[]> {
    // An asset without a plugin type is still found by `listAll`, or by its id.
    return this.db.localAssets.filter(ofProjectPlugin(projectId, pluginType));
  }

  async getById(id: string): Promise<LocalVaultAsset | null> {
    return this.db.localAssets.find(withId(id)) ?? null;
  }

  async save(asset: LocalVaultAsset): Promise<LocalVaultAsset> {
    return upsertById(this.db.localAssets, asset);
  }

  async delete(id: string): Promise<void> {
    this.db.localAssets = this.db.localAssets.filter((asset) => asset.id !== id);
  }
}

/** The curation sessions, in every runtime. */
export class MemoryCurationSessionRepository implements CurationSessionRepository {
  constructor(private readonly db: MockDatabase) {}

  async getByProjectPlugin(projectId: string, pluginType: string): Promise<CurationSession | null> {
    // The first match is enough, because `save` keeps no second session for the same project and
    // plugin.
    return this.db.curationSessions.find(ofProjectPlugin(projectId, pluginType)) ?? null;
  }

  async getByLegacyChannel(legacyWorkChannelId: string): Promise<CurationSession | null> {
    // Sessions without a channel never match, as the id asked for is a string.
    return this.db.curationSessions.find((session) => session.legacyWorkChannelId === legacyWorkChannelId) ?? null;
  }

  async save(session: CurationSession): Promise<CurationSession> {
    const { id, projectId, pluginType } = session;
    // Sessions of the time before project plugins have neither, and must not replace one another.
    const isSame = projectId && pluginType ? ofProjectPlugin(projectId, pluginType) : withId(id);
    // When 'cs_2' is saved for the project and plugin of 'cs_1', it takes over that place and
    // 'cs_1' is gone. A session found by its id replaces only its own earlier state.
    return upsert(this.db.curationSessions, session, isSame);
  }
}
