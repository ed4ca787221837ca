import type { TaskChains } from '../model/files/taskChains';
import type { ProjectFolderStore } from './projectFolderStore';
import type { ProjectRoots } from './projectIndex';

/** Records of one kind, which are read once from each project's folder and then kept. */
export abstract class LocalRecordRepository<T extends { id: string; projectId: string }> {
  /** By project and id. */
  private readonly loads = new Map<string, Promise<Map<string, T>>>();

  constructor(
    protected readonly roots: ProjectRoots,
    protected readonly store: ProjectFolderStore,
    /** One chain for each project, shared by everything that changes its files. */
    protected readonly turns: TaskChains,
  ) {}

  /** For messages. */
  protected abstract readonly name: string;
  protected abstract readAll(root: string): Promise<T[]>;
  protected abstract write(root: string, record: T): Promise<T>;

  async listByProject(projectId: string): Promise<T[]> {
    return [...(await this.load(projectId)).values()];
  }

  save(record: T): Promise<T> {
    return this.turns.run(record.projectId, async () => {
      const records = await this.load(record.projectId);
      const root = await this.roots.rootFor(record.projectId);
      if (root === null) {
        throw new Error(`${this.name}.save: unknown project root for ${record.projectId}.`);
      }
      const written = await this.write(root, record);
      records.set(written.id, written);
      return written;
    });
  }

  /** Forgets what it has read of the project. */
  invalidateProject(projectId: string): void {
    this.loads.delete(projectId);
  }

  invalidateAll(): void {
    this.loads.clear();
  }

  /** What has been read so far, of every project. */
  protected async loaded(): Promise<T[]> {
    const projects = await Promise.all([...this.loads.values()].map((load) => load.catch(() => new Map<string, T>())));
    return projects.flatMap((records) => [...records.values()]);
  }

  protected load(projectId: string): Promise<Map<string, T>> {
    const running = this.loads.get(projectId);
    if (running) return running;
    const load = this.read(projectId);
    this.loads.set(projectId, load);
    return load;
  }

  private async read(projectId: string): Promise<Map<string, T>> {
    let records: T[] | null = null;
    try {
      const root = await this.roots.rootFor(projectId);
      if (root !== null && (await this.store.isReachable(root))) records = await this.readAll(root);
    } finally {
      // A failure isn't cached: what is out of reach now may be back the next time.
      if (!records) this.invalidateProject(projectId);
    }
    const own = (records ?? []).filter((record) => record.projectId === projectId);
    return new Map(own.map((record) => [record.id, record]));
  }
}
