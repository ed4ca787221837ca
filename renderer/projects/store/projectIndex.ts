import type { ScopedFileSystem } from '../../core/ports/scopedFileSystem';
import { isAtOrBelow } from '../model/files/paths';
import { StoredList } from '../model/files/storedList';
import { TaskChains } from '../model/files/taskChains';
import { PROJECT_INDEX_FILE, ProjectIndexEntry, userDataPath } from '../model/files/userDataFiles';

/** Knows the root folder of each project. */
export interface ProjectRoots {
  rootFor(projectId: string): Promise<string | null>;
}

/** The list of the local projects, each with its folder and a copy of its record: what isn't in it isn't shown. */
export class ProjectIndex implements ProjectRoots {
  private readonly changes = new TaskChains();
  private readonly removed = new Set<string>();
  private file: StoredList<ProjectIndexEntry> | null = null;
  private entries: Promise<ProjectIndexEntry[]> | null = null;

  constructor(private readonly fs: ScopedFileSystem) {}

  load(): Promise<ProjectIndexEntry[]> {
    this.entries ??= this.read().catch((failure: unknown) => {
      this.entries = null;
      throw failure;
    });
    return this.entries;
  }

  async find(projectId: string): Promise<ProjectIndexEntry | undefined> {
    return (await this.load()).find(({ project }) => project.id === projectId);
  }

  async rootFor(projectId: string): Promise<string | null> {
    return (await this.find(projectId))?.rootPath ?? null;
  }

  /** The projects of the list that lie in the folder, or would on a disk that ignores the case of letters. */
  async projectsIn(folder: string): Promise<ProjectIndexEntry[]> {
    return (await this.load()).filter(({ rootPath }) => isAtOrBelow(rootPath, folder));
  }

  /** Whether the project was taken out of the list while the application runs. */
  wasRemoved(projectId: string): boolean {
    return this.removed.has(projectId);
  }

  async upsert(entry: ProjectIndexEntry): Promise<void> {
    await this.change((entries) => {
      // A folder holds one project: whichever had this place before is gone from it.
      const others = entries.filter((other) => isSameProject(other, entry) || other.rootPath !== entry.rootPath);
      return others.some((other) => isSameProject(other, entry)) ? replaced(others, entry) : [...others, entry];
    });
    this.removed.delete(entry.project.id);
  }

  /**
   * Renews the copy of a project that is still in the list. Never fails, since the project's own record counts: a copy
   * that can't be stored now is stored with the next change.
   */
  async refresh(entry: ProjectIndexEntry): Promise<void> {
    if (JSON.stringify(await this.find(entry.project.id)) === JSON.stringify(entry)) return;
    await this.change(
      (entries) => replaced(entries, entry),
      (failure) => console.warn('Could not store the list of projects.', failure),
    );
  }

  async remove(projectId: string): Promise<void> {
    await this.change((entries) => entries.filter(({ project }) => project.id !== projectId));
    this.removed.add(projectId);
  }

  private change(
    apply: (entries: ProjectIndexEntry[]) => ProjectIndexEntry[],
    whenNotStored: (failure: unknown) => void = (failure) => {
      throw failure;
    },
  ): Promise<void> {
    return this.changes.run(PROJECT_INDEX_FILE, async () => {
      const projects = apply(await this.load());
      await (await this.openFile()).write(projects).catch(whenNotStored);
      this.entries = Promise.resolve(projects);
    });
  }

  private async read(): Promise<ProjectIndexEntry[]> {
    return (await (await this.openFile()).read()) ?? [];
  }

  private async openFile() {
    this.file ??= new StoredList(
      this.fs,
      await userDataPath(this.fs, PROJECT_INDEX_FILE),
      'projects',
      ProjectIndexEntry,
    );
    return this.file;
  }
}

const isSameProject = (one: ProjectIndexEntry, other: ProjectIndexEntry) => one.project.id === other.project.id;

const replaced = (entries: ProjectIndexEntry[], entry: ProjectIndexEntry) =>
  entries.map((other) => (isSameProject(other, entry) ? entry : other));
