import type { ScopedFileSystem } from '../../core/ports/scopedFileSystem';
import { safeFolderName } from '../model/files/fileNames';
import { joinStorePath } from '../model/files/paths';
import type { TaskChains } from '../model/files/taskChains';
import type { Project } from '../model/project';
import type { LocalProjectConnection, ProjectCache } from './localProjectConnection';
import { placedAt } from './localProjectRepository';
import type { ProjectFolderStore } from './projectFolderStore';
import type { ProjectIndex } from './projectIndex';
import { DamagedJournalError } from './readJournal';

interface Parts {
  fs: ScopedFileSystem;
  index: ProjectIndex;
  store: ProjectFolderStore;
  caches: readonly ProjectCache[];
  connection: LocalProjectConnection;
  turns: TaskChains;
}

/** Adds the project in a folder that the user picks, wherever it was before; null when the dialog is dismissed. */
export async function openLocalProjectFolder(parts: Parts): Promise<Project | null> {
  const { fs, index, store, connection } = parts;
  const rootPath = await fs.selectDirectory();
  if (rootPath === null) return null;
  const unsettled = await connection.recover();
  const stored = await store.readProject(rootPath);
  if (!stored) {
    throw new Error('No QUORVEL project metadata (.quorvel/project.json) found in the selected folder.');
  }
  const reason = unsettled.get(stored.id);
  // A disk that takes no writes now may take them later: the journal still knows what the project was like.
  const canBeUndone = reason !== undefined && !(reason instanceof DamagedJournalError);
  if (canBeUndone && rootPath === (await index.rootFor(stored.id))) throw reason;
  return enter(parts, rootPath, stored);
}

/**
 * Adds a server project's own folder that came from another computer: the given one, or one in it; null when there is none.
 * It may still be called as the project was at first.
 */
export async function openCarriedFolder(
  parts: Parts,
  remoteProjectId: number,
  parentFolder: string,
  projectName: string,
): Promise<Project | null> {
  const { fs, index, store } = parts;
  const below = (await fs.listDir(parentFolder)).filter(({ kind, name }) => kind === 'directory' && name[0] !== '.');
  const named = joinStorePath(parentFolder, safeFolderName(projectName));
  const folders = [parentFolder, named, ...below.map(({ path }) => path)];
  const holdProjects = await Promise.all(folders.map((folder) => store.isReachable(folder)));
  const found: { rootPath: string; stored: Project }[] = [];
  for (const rootPath of folders.filter((_, position) => holdProjects[position])) {
    // Damaged projects beside it are skipped.
    const stored = await store.readProject(rootPath).catch(() => null);
    if (stored?.remoteProjectId !== remoteProjectId || (await index.rootFor(stored.id)) !== null) continue;
    found.push({ rootPath, stored });
  }
  // Backups of it may lie there as well.
  found.sort((one, other) => other.stored.audit.updatedAt.localeCompare(one.stored.audit.updatedAt));
  return found[0] ? enter(parts, found[0].rootPath, found[0].stored) : null;
}

function enter({ index, caches, connection, turns }: Parts, rootPath: string, stored: Project): Promise<Project> {
  return turns.run(stored.id, async () => {
    // The record stays as it is: the next computer that shares it by git has other paths again.
    const project = placedAt(rootPath, stored);
    // A leftover journal belongs to a folder that is out of reach, or is damaged.
    await connection.forgetJournal(project.id);
    await index.upsert({ project, rootPath });
    for (const cache of caches) cache.invalidateProject(project.id);
    return project;
  });
}
