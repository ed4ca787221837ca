import type { ScopedFileSystem } from '../../../core/ports/scopedFileSystem';
import { projectPaths } from './projectPaths';

/** Nothing can be written into a project whose folder was moved or deleted, or lies on a disk that isn't there. */
export class ProjectFolderMissingError extends Error {
  override readonly name = 'ProjectFolderMissingError';

  constructor(readonly root?: string) {
    super("The project's folder is missing.");
  }
}

/** A folder without a project's record is no project: it may be what a late write has left at the old place. */
export async function holdsProjectRecord(fs: Pick<ScopedFileSystem, 'exists'>, root: string): Promise<boolean> {
  return (await fs.exists(projectPaths.project(root))) || fs.exists(projectPaths.legacyProject(root));
}

/**
 * To be called directly before each write into a project. The host makes missing folders, so a write after a move would
 * begin a second project at the old place.
 */
export async function assertProjectFolder(fs: Pick<ScopedFileSystem, 'exists'>, root: string): Promise<void> {
  if (!(await holdsProjectRecord(fs, root))) throw new ProjectFolderMissingError(root);
}
