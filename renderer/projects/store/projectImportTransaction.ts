/*
 * Turns a server project into a local one in steps that can be undone after a failure or a
 * restart. A run writes its journal, fills a staging folder, renames it and enters it in the
 * index, then removes its traces through the same cleanup that failed runs and later recoveries
 * use. That cleanup decides from the index, the marker's token and the folder's contents whether
 * to keep a folder, delete it or leave it to the user. The journal outlives the application, while
 * the set of running imports and the chains last only as long as this object.
 */
import type { ScopedFileSystem } from '../../core/ports/scopedFileSystem';
import { safeFolderName } from '../model/files/fileNames';
import { uniqueFolderPath } from '../model/files/freeNames';
import { listFilesRecursively } from '../model/files/listFilesRecursively';
import { joinStorePath } from '../model/files/paths';
import { projectPaths } from '../model/files/projectPaths';
import { replaceFile } from '../model/files/replaceFile';
import { StoredDocument } from '../model/files/storedDocument';
import { TaskChains } from '../model/files/taskChains';
import {
  ImportJournal,
  ImportOwnerMarker,
  importJournalName,
  importJournalProject,
  stagedFolderName,
  userDataPath,
} from '../model/files/userDataFiles';
import type { ImportOptions, ImportTransaction, StagedProject } from '../model/importTransaction';
import { createProject, withRemoteProject } from '../model/project';
import { LocalFolderRepository } from './localFolderRepository';
import { LocalLegacyWorkChannelRepository } from './localLegacyWorkChannelRepository';
import { ProjectFolderStore } from './projectFolderStore';
import type { ProjectIndex, ProjectRoots } from './projectIndex';
import { readJournal } from './readJournal';

const MANUAL_RECOVERY = 'Import cleanup requires manual recovery';

/**
 * The project is filled in a hidden folder beside its place, then moved there and entered in the index, which alone
 * makes it a project. Until then a journal names the folders, and a marker in them proves that this import made them.
 */
export class ProjectImportTransaction implements ImportTransaction {
  /**
   * Server ids whose run hasn't settled. They make a second run fail at once, whereas the chain
   * lets a run wait for a cleanup that has already begun.
   */
  private readonly active = new Set<number>();
  /** One chain for each server project. */
  private readonly turns = new TaskChains();

  constructor(
    private readonly fs: ScopedFileSystem,
    private readonly index: ProjectIndex,
    private readonly store: ProjectFolderStore,
  ) {}

  async run<T>(
    remoteProjectId: number,
    parentFolder: string,
    projectName: string,
    fill: (staged: StagedProject) => Promise<T>,
    options: ImportOptions = {},
  ): Promise<T> {
    this.assertIdle(remoteProjectId);
    // No await lies between the check and this entry, so two calls in a row can't both pass.
    this.active.add(remoteProjectId);
    try {
      return await this.turns.run(String(remoteProjectId), async () => {
        // The path depends only on the server id, so a new journal would overwrite the one record
        // of the earlier import's folders.
        if (await this.readJournal(remoteProjectId)) {
          throw new Error('An earlier import needs recovery before retrying.');
        }
        return this.import(remoteProjectId, parentFolder, projectName, fill, options);
      });
    } finally {
      this.active.delete(remoteProjectId);
    }
  }

  async retryCleanup(remoteProjectId: number): Promise<void> {
    this.assertIdle(remoteProjectId);
    await this.turns.run(String(remoteProjectId), () => this.cleanUp(remoteProjectId));
  }

  async recoveries(): Promise<Set<number>> {
    const failed = new Set<number>();
    for (const { name } of await this.fs.listDir(await this.fs.appDataDir())) {
      const remoteProjectId = importJournalProject(name);
      if (remoteProjectId === null || this.active.has(remoteProjectId)) continue;
      // Failures are collected, so one stuck import doesn't keep the others from being cleaned up.
      await this.retryCleanup(remoteProjectId).catch(() => failed.add(remoteProjectId));
    }
    return failed;
  }

  async hasImportRecord(remoteProjectId: number): Promise<boolean> {
    return this.active.has(remoteProjectId) || this.fs.exists(await this.journalPath(remoteProjectId));
  }

  private assertIdle(remoteProjectId: number): void {
    if (this.active.has(remoteProjectId)) throw new Error('Import is still running.');
  }

  private async import<T>(
    remoteProjectId: number,
    parentFolder: string,
    name: string,
    fill: (staged: StagedProject) => Promise<T>,
    { accountId, description, assertActive = () => {} }: ImportOptions,
  ): Promise<T> {
    const finalPath = await uniqueFolderPath((path) => this.fs.exists(path), parentFolder, safeFolderName(name));
    const token = crypto.randomUUID();
    const stagePath = joinStorePath(parentFolder, stagedFolderName(token));
    const project = withRemoteProject(
      createProject({ name, description, storageMode: 'local', quorvelRootPath: finalPath }),
      remoteProjectId,
      accountId,
    );
    const journal: ImportJournal = { remoteProjectId, projectId: project.id, token, stagePath, finalPath };
    // Written before the first folder is made, so that a stop at any later point leaves a record
    // of what to remove.
    await replaceFile(this.fs, await this.journalPath(remoteProjectId), JSON.stringify(journal));

    let result: T;
    try {
      await this.fs.mkdir(stagePath);
      // The marker has to be the first thing in the folder: without a matching token, clear
      // deletes a staging folder only if it holds nothing else.
      await this.fs.writeTextFile(projectPaths.importOwner(stagePath), JSON.stringify({ token }));
      await this.store.ensureSkeleton(stagePath);
      await this.store.writeProject(stagePath, project);
      result = await fill({ project, ...this.stagedRepositories(project.id, stagePath) });
      assertActive();
      if (await this.fs.exists(finalPath)) throw new Error('Import target already exists.');
      // Looking for the target took an await, in which the import may have become unwanted, so the
      // caller is asked again directly before the move.
      assertActive();
      await this.fs.rename(stagePath, finalPath);
      // Comes after the move, so the index doesn't name a folder that isn't there yet. A stop
      // between the two leaves a marked folder without an entry, which clear can remove.
      await this.index.upsert({ project, rootPath: finalPath });
    } catch (failure) {
      await this.cleanUp(remoteProjectId).catch(() => {
        throw new Error('Import failed and cleanup requires recovery.', { cause: failure });
      });
      throw failure;
    }
    // The import is done. What is left of its journal, a later cleanup removes.
    await this.cleanUp(remoteProjectId).catch(() => {});
    return result;
  }

  private stagedRepositories(projectId: string, stagePath: string): Omit<StagedProject, 'project'> {
    // Any other project id gets no root, so fill can't reach projects outside the staging folder
    // through these repositories.
    const roots: ProjectRoots = { rootFor: async (id) => (id === projectId ? stagePath : null) };
    const turns = new TaskChains();
    // Nobody looks into the hidden folder before the import is done.
    const store = new ProjectFolderStore(this.fs, true);
    return {
      folders: new LocalFolderRepository(roots, store, turns),
      workChannels: new LocalLegacyWorkChannelRepository(roots, store, turns),
    };
  }

  private async cleanUp(remoteProjectId: number): Promise<void> {
    const journal = await this.readJournal(remoteProjectId);
    if (journal) {
      if (journal.remoteProjectId !== remoteProjectId) throw new Error('Import journal mismatch.');
      await this.clear(journal.stagePath, journal);
      await this.clear(journal.finalPath, journal);
    }
    // The journal goes last: if clearing either folder throws, it stays for the next attempt.
    // Repeating is possible because clear passes over folders that are already gone.
    await this.fs.delete(await this.journalPath(remoteProjectId));
  }

  /** Takes the import's traces out of a folder that has become a project, and removes any other that it made. */
  private async clear(folder: string, { token, stagePath }: ImportJournal): Promise<void> {
    // The host forgets its allowed folders on a restart, so even asking whether this one exists
    // needs a registration first. If that is refused, the error keeps the journal.
    await this.fs.registerProjectRoot(folder);
    if (!(await this.fs.exists(folder))) return;
    const marker = projectPaths.importOwner(folder);
    const owner = await new StoredDocument(this.fs, marker, ImportOwnerMarker).read();
    const isOwn = owner.state === 'ready' && owner.value.token === token;
    // A project anywhere below the folder also protects it from deletion. In that case only the
    // marker is taken out, and only if its token is this import's.
    if ((await this.index.projectsIn(folder)).length > 0) {
      if (isOwn) await this.fs.delete(marker).catch(() => {});
      return;
    }
    const entries = await this.fs.listDir(folder);
    // What a removal that was cut off has left, or an empty folder of the user's.
    if (entries.length === 0 && folder !== stagePath) return;
    // An import that was stopped before its marker was whole has put nothing else there.
    const isBare = folder === stagePath && entries.every(({ name }) => joinStorePath(folder, name) === marker);
    // An empty staging folder counts as bare too, since every() is true for an empty list. Any
    // other folder must pass all three checks before it is deleted.
    if (!isBare) {
      if (owner.state === 'missing') throw new Error(`${MANUAL_RECOVERY}: ownership marker missing.`);
      if (!isOwn) throw new Error(`${MANUAL_RECOVERY}: ownership marker mismatch.`);
      if (await this.holdsWork(folder)) throw new Error(`${MANUAL_RECOVERY}: the folder is in use.`);
    }
    await this.fs.delete(folder);
  }

  /** Imports write records and empty folders only: whatever else is there, somebody has made since. */
  private async holdsWork(folder: string): Promise<boolean> {
    // The plugins folder counts even when empty. So neither the skeleton nor fill may create it,
    // or a failed import could no longer be cleaned up.
    if (await this.fs.exists(projectPaths.plugins(folder))) return true;
    return (await listFilesRecursively(this.fs, folder)).length > 0;
  }

  /**
   * A missing or blank journal gives null, but one that can't be parsed throws, which stops both a
   * new run and the cleanup.
   */
  private async readJournal(remoteProjectId: number): Promise<ImportJournal | null> {
    return readJournal(this.fs, await this.journalPath(remoteProjectId), ImportJournal);
  }

  private journalPath(remoteProjectId: number): Promise<string> {
    return userDataPath(this.fs, importJournalName(remoteProjectId));
  }
}
