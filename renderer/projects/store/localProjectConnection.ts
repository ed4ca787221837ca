import type { ScopedFileSystem } from '../../core/ports/scopedFileSystem';
import { readText } from '../../core/readText';
import { parseRecord } from '../model/files/mergeSides';
import { projectPaths } from '../model/files/projectPaths';
import { replaceFile, replaceFiles } from '../model/files/replaceFile';
import type { TaskChains } from '../model/files/taskChains';
import { UnlinkJournal, unlinkJournalName, unlinkJournalProject, userDataPath } from '../model/files/userDataFiles';
import type { ImportTransaction } from '../model/importTransaction';
import type { ProjectFolderStore } from './projectFolderStore';
import type { ProjectIndex } from './projectIndex';
import { DamagedJournalError, readJournal } from './readJournal';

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
  /** One chain for each project, shared by everything that changes its files. */
  turns: TaskChains;
}

/** The projects whose interrupted disconnect can't be undone now, each with the reason. Nobody may work on them. */
type UnsettledProjects = ReadonlyMap<string, unknown>;

/**
 * Takes projects out of the list, and their server links out of their files. A journal holds the files' earlier texts,
 * which are put back unless the project has left the list.
 */
export class LocalProjectConnection {
  private readonly active = new Set<string>();
  private recovery: Promise<UnsettledProjects> | null = null;

  constructor(private readonly parts: Parts) {}

  async unlinkLocal(projectId: string): Promise<void> {
    await this.assertSettled(projectId);
    if (this.active.has(projectId)) throw new Error('Unlink is still running.');
    this.active.add(projectId);
    try {
      await this.parts.turns.run(projectId, () => this.unlink(projectId));
    } finally {
      this.active.delete(projectId);
    }
  }

  /** Fails for a project that nobody may work on. */
  async assertSettled(projectId: string): Promise<void> {
    const unsettled = await this.recover();
    if (unsettled.has(projectId)) throw unsettled.get(projectId);
  }

  /** Settles every disconnect that was interrupted. All who ask meanwhile wait for the same run. */
  recover(): Promise<UnsettledProjects> {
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
    const journalPath = await this.journalPath(unlinkJournalName(projectId));
    await replaceFile(fs, journalPath, JSON.stringify(journal));
    try {
      await replaceFiles(
        fs,
        files.map(({ path, unlinked }) => ({ path, contents: unlinked })),
      );
      await index.remove(projectId);
    } catch (failure) {
      // What can't be put back now is put back before the project is used again.
      await this.settle(projectId, journalPath).catch(() => {});
      throw failure;
    }
    this.invalidate(projectId);
    // A leftover journal is deleted by the next recovery, since the project has left the list.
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
    const original = await readText(this.parts.fs, path);
    if (original === null) return null;
    return { path, original, unlinked: JSON.stringify(unlink(parseRecord(original)), null, 2) };
  }

  private async settleAll(): Promise<UnsettledProjects> {
    const { fs } = this.parts;
    const unsettled = new Map<string, unknown>();
    for (const { name } of await fs.listDir(await fs.appDataDir())) {
      const projectId = unlinkJournalProject(name);
      if (projectId === null || this.active.has(projectId)) continue;
      await this.settle(projectId, await this.journalPath(name)).catch((failure: unknown) =>
        unsettled.set(projectId, failure),
      );
    }
    return unsettled;
  }

  /** Once the project has left the list, there is nothing to undo. */
  private async settle(projectId: string, journalPath: string): Promise<void> {
    const { fs, index, store } = this.parts;
    const rootPath = await index.rootFor(projectId);
    if (rootPath !== null) {
      const journal = await this.readJournal(projectId, rootPath, journalPath);
      // One unplugged disk must not stop the others' projects; its own stay hidden as long.
      if (journal && !(await store.isReachable(rootPath))) return;
      if (journal) await this.restore(journal.files);
    }
    await fs.delete(journalPath);
    this.invalidate(projectId);
  }

  /** null for an empty journal, and for one whose disconnect has ended since the folder was listed. */
  private async readJournal(projectId: string, rootPath: string, journalPath: string): Promise<UnlinkJournal | null> {
    const { fs } = this.parts;
    const journal = await readJournal(fs, journalPath, UnlinkJournal);
    if (!journal) return null;
    if (journal.projectId !== projectId) throw new DamagedJournalError('Unlink journal mismatch.');
    if (!journal.files.every(({ path }) => isBelow(journal.rootPath, path))) {
      throw new DamagedJournalError('Unlink journal contains an invalid path.');
    }
    if (journal.rootPath !== rootPath) throw new DamagedJournalError('Unlink journal root mismatch.');
    return journal;
  }

  /** A disk that refused the disconnect itself may take no writes at all: what hasn't changed is left alone. */
  private async restore(files: UnlinkJournal['files']): Promise<void> {
    const { fs } = this.parts;
    const texts = await Promise.all(files.map(({ path }) => fs.readTextFile(path).catch(() => null)));
    const changed = files.filter(({ original }, position) => texts[position] !== original);
    await replaceFiles(
      fs,
      changed.map(({ path, original }) => ({ path, contents: original })),
    );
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
