import { z } from 'zod';
import type { ScopedFileSystem } from '../../../core/ports/scopedFileSystem';
import { Project } from '../project';
import { NonEmptyText, PositiveInt } from '../recordValues';
import { decodedName, encodedName } from './fileNames';
import { joinStorePath } from './paths';

/** The application's own files in the user-data folder, with what stands in them. */

export const PROJECT_INDEX_FILE = 'quorvel.projects.index.json';
export const QUEUE_FILE = 'quorvel.queue.json';
export const ARTIFACT_FILE = 'quorvel.downloads.json';

export async function userDataPath(fs: Pick<ScopedFileSystem, 'appDataDir'>, fileName: string): Promise<string> {
  return joinStorePath(await fs.appDataDir(), fileName);
}

/** A local project as it was last seen, and its folder. */
export const ProjectIndexEntry = z.object({ project: Project, rootPath: NonEmptyText });
export type ProjectIndexEntry = z.infer<typeof ProjectIndexEntry>;

export const MAX_QUEUE_JOBS = 500;

/** What an import is about to create, so that an interrupted one can be undone. */
export const ImportJournal = z.object({
  remoteProjectId: PositiveInt,
  projectId: z.string(),
  /** Names this run of the import. */
  token: z.uuid(),
  stagePath: NonEmptyText,
  finalPath: NonEmptyText,
});
export type ImportJournal = z.infer<typeof ImportJournal>;

/** Proves that a folder was made by the import with this token: no other folder is ever deleted. */
export const ImportOwnerMarker = z.object({ token: z.string() });

export const importJournalName = (remoteProjectId: number) => `quorvel.project-import-${remoteProjectId}.json`;

/** The server project whose import the file belongs to; null for every other file. */
export function importJournalProject(fileName: string): number | null {
  const id = /^quorvel\.project-import-(\d+)\.json$/.exec(fileName)?.[1];
  return id === undefined ? null : Number(id);
}

/** Beside the final place of the project, until the import is done. */
export const stagedFolderName = (token: string) => `.quorvel-import-${token}`;

/** The files that a disconnect rewrites, with their texts from before. */
export const UnlinkJournal = z.object({
  projectId: z.string(),
  rootPath: NonEmptyText,
  files: z.array(z.object({ path: z.string(), original: z.string() })),
});
export type UnlinkJournal = z.infer<typeof UnlinkJournal>;

export const unlinkJournalName = (projectId: string) => `quorvel.project-unlink-${encodedName(projectId)}.json`;

/** The project that the file belongs to; null for every other file. */
export function unlinkJournalProject(fileName: string): string | null {
  const name = /^quorvel\.project-unlink-(.+)\.json$/.exec(fileName)?.[1];
  return name === undefined ? null : decodedName(name);
}
