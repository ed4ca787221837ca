import type { ScopedFileSystem } from '../../core/ports/scopedFileSystem';
import { projectPaths } from '../model/files/projectPaths';
import { replaceFile } from '../model/files/replaceFile';
import type { TaskChains } from '../model/files/taskChains';
import { isUnlinkJournal, UnlinkJournal, unlinkJournalName, userDataPath } from '../model/files/userDataFiles';
import type { ImportTransaction } from '../model/importTransaction';
import type { ProjectFolderStore } from './projectFolderStore';
import type { ProjectIndex } from './projectIndex';
import { readJournal } from './readJournal';

/** A record file without its server links. */
interface UnlinkedFile {
  path: string;
  original: string;
  unlinked: string;
}

export interface ProjectCache {
  invalidateProject(projectId: string): void;
}

interface Parts {
  fs: ScopedFileSystem;
  index: ProjectIndex;
  store: ProjectFolderStore;
  caches: readonly ProjectCache[];
  imports: Pick<ImportTransaction, 'retryCleanup'>;
  /** One for each project, shared by everything that changes its files. */
  turns: TaskChains;
}

/**
 * Takes projects out of the list, and their server links out of their files. A journal holds the files' earlier texts,
 * which are put back unless the project has left the list.
 */
export class LocalProjectConnection {
  private readonly active = new Set<string>();
  private recovery: Promise<void> | null = null;

  constructor(private readonly parts: Parts) {}

  async unlinkLocal(projectId: string): Promise<void> {
    await this.recover();
    if (this.active.has(projectId)) throw new Error('Unlink is still running.');
    this.active.add(projectId);
    try {
      await this.parts.turns.run(projectId, () => this.unlink(projectId));
    } finally {
      this.active.delete(projectId);
    }
  }

  /** Settles every disconnect that was interrupted. All who ask meanwhile wait for the same run. */
  recover(): Promise<void> {
    this.recovery ??= this.settleAll().finally(() => {
      this.recovery = null;
    });
    return this.recovery;
  }

  /** For a project that is now somewhere else than its journal says. */
  async forgetJournal(projectId: string): Promise<void> {
    await this.parts.fs.delete(await this.journalPath(unlinkJournalName(projectId)));
  }

  private async unlink(projectId: string): Promise<void> {
    const { fs, index, store, imports } = this.parts;
    const rootPath = await index.rootFor(projectId);
    if (rootPath === null) throw new Error('Local project not found.');
    const project = await store.readProject(rootPath);
    if (project?.id !== projectId) throw new Error('Local project metadata not found.');
    // What an import left in the folder would have all of it deleted once the list no longer names it.
    if (project.remoteProjectId !== undefined) await imports.retryCleanup(project.remoteProjectId);

    const files = await this.unlinkedFiles(rootPath);
    const journal: UnlinkJournal = {
      projectId,
      rootPath,
      files: files.map(({ path, original }) => ({ path, original })),
    };
    const journalName = unlinkJournalName(projectId);
    const journalPath = await this.journalPath(journalName);
    await replaceFile(fs, journalPath, JSON.stringify(journal));
    try {
      for (const { path, unlinked } of files) await replaceFile(fs, path, unlinked);
      await index.remove(projectId);
    } catch (failure) {
      await this.settle(journalName);
      throw failure;
    }
    this.invalidate(projectId);
    // One that stays is deleted by the next recovery, since the project has left the list.
    await fs.delete(journalPath).catch(() => {});
  }

  private async unlinkedFiles(root: string): Promise<UnlinkedFile[]> {
    const { store } = this.parts;
    const [folders, channels] = await Promise.all([store.listFolders(root), store.listLegacyWorkChannels(root)]);
    const files = await Promise.all([
      this.unlinkedFile(
        projectPaths.project(root),
        ({ remoteProjectId: _1, cloudProjectId: _2, remoteAccountId: _3, ...project }) => ({
          ...project,
          syncState: 'unlinked',
          pluginBindings: {},
        }),
      ),
      ...folders.map(({ id }) =>
        this.unlinkedFile(projectPaths.folder(root, id), ({ remoteProjectId: _, ...folder }) => folder),
      ),
      ...channels.map(({ id }) =>
        this.unlinkedFile(
          projectPaths.workChannel(root, id),
          ({ remoteWorkspaceId: _1, remotePluginKey: _2, ...channel }) => channel,
        ),
      ),
    ]);
    return files.filter((file) => file !== null);
  }

  private async unlinkedFile(
    path: string,
    unlink: (record: Record<string, unknown>) => Record<string, unknown>,
  ): Promise<UnlinkedFile | null> {
    const { fs } = this.parts;
    if (!(await fs.exists(path))) return null;
    const original = await fs.readTextFile(path);
    return { path, original, unlinked: JSON.stringify(unlink(JSON.parse(original)), null, 2) };
  }

  private async settleAll(): Promise<void> {
    const { fs } = this.parts;
    const entries = await fs.listDir(await fs.appDataDir());
    for (const { name } of entries) {
      const isRunning = [...this.active].some((projectId) => unlinkJournalName(projectId) === name);
      if (isUnlinkJournal(name) && !isRunning) await this.settle(name);
    }
  }

  private async settle(journalName: string): Promise<void> {
    const { fs, index, store } = this.parts;
    const journalPath = await this.journalPath(journalName);
    const journal = await readJournal(fs, journalPath, UnlinkJournal);
    // Its disconnect may have ended since the folder was listed.
    if (!journal) return fs.delete(journalPath);
    const { projectId, rootPath, files } = journal;
    if (unlinkJournalName(projectId) !== journalName) throw new Error('Unlink journal mismatch.');
    if (!files.every(({ path }) => isBelow(rootPath, path))) {
      throw new Error('Unlink journal contains an invalid path.');
    }
    const current = await index.rootFor(projectId);
    if (current !== null) {
      if (current !== rootPath) throw new Error('Unlink journal root mismatch.');
      // One unplugged disk must not stop the others' projects; its own stay hidden as long.
      if (!(await store.isReachable(rootPath))) return;
      for (const { path, original } of files) await replaceFile(fs, path, original);
    }
    await fs.delete(journalPath);
    this.invalidate(projectId);
  }

  private invalidate(projectId: string): void {
    for (const cache of this.parts.caches) cache.invalidateProject(projectId);
  }

  private journalPath(journalName: string): Promise<string> {
    return userDataPath(this.parts.fs, journalName);
  }
}

function isBelow(root: string, path: string): boolean {
  const isInside = path.startsWith(`${root}/`) || path.startsWith(`${root}\\`);
  return isInside && !path.split(/[/\\]/).includes('..');
}
