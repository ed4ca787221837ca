import type { Project } from '../projects/model/project';
import type { ProjectRepository } from '../projects/model/repositories';
import type { LocalStorageProjectsStore } from './localStorageProjectsStore';

/** Keeps the projects of a page without the desktop shell over its reloads; nothing else of them is kept. */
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
