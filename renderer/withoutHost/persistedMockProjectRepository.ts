import { z } from 'zod';
import { Project } from '../projects/model/project';
import type { ProjectRepository } from '../projects/model/repositories';

const StoredProjectList = z.object({ schemaVersion: z.literal(1), projects: z.array(Project) });
type StoredProjectList = z.infer<typeof StoredProjectList>;

/** The project list in the browser's storage, where there is one. */
export class LocalStorageProjectsStore {
  constructor(private readonly storageKey: string) {}

  /** null when there is none, or it can't be read. */
  load(): StoredProjectList | null {
    if (typeof localStorage === 'undefined') return null;
    try {
      return StoredProjectList.parse(JSON.parse(localStorage.getItem(this.storageKey) ?? ''));
    } catch {
      return null;
    }
  }

  /** Throws when the storage is full. */
  save(list: StoredProjectList): void {
    if (typeof localStorage !== 'undefined') localStorage.setItem(this.storageKey, JSON.stringify(list));
  }
}

/** Keeps the projects over reloads of the page, without anything that belongs to them. */
export class PersistedMockProjectRepository implements ProjectRepository {
  constructor(
    private readonly inner: ProjectRepository,
    private readonly store: LocalStorageProjectsStore,
  ) {}

  async list(): Promise<Project[]> {
    await this.mergeStored();
    return this.inner.list();
  }

  getById(id: string): Promise<Project | null> {
    return this.inner.getById(id);
  }

  async save(project: Project): Promise<Project> {
    await this.mergeStored();
    const saved = await this.inner.save(project);
    await this.persistList();
    return saved;
  }

  async delete(id: string): Promise<void> {
    await this.mergeStored();
    await this.inner.delete(id);
    await this.persistList();
  }

  /** Also before every change, since the whole list is written: after a reload it isn't in memory yet. */
  private async mergeStored(): Promise<void> {
    for (const project of this.store.load()?.projects ?? []) await this.inner.save(project);
  }

  private async persistList(): Promise<void> {
    this.store.save({ schemaVersion: 1, projects: await this.inner.list() });
  }
}
