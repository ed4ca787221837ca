import { errorMessage } from '../../../shared/errorMessage';
import { ExplainedError } from '../../core/explainedError';
import type { ScopedFileSystem } from '../../core/ports/scopedFileSystem';
import { localRoot, type Project } from '../../projects/model/project';
import { isAbsoluteCodeRoot } from '../model/codePaths';
import { defaultCodeRoot } from './resolveCodeRoot';

type FolderAccess = Pick<ScopedFileSystem, 'registerProjectRoot' | 'stat'>;

/**
 * Makes the code folder available, and the default one if it isn't there yet. A folder that the user chose is never made
 * again: whoever moved it, or pulled out its disk, wants to hear that it's gone.
 */
export async function prepareCodeRoot(
  fs: FolderAccess & Pick<ScopedFileSystem, 'mkdir'>,
  project: Project | null | undefined,
  codeRoot: string,
): Promise<void> {
  if (!(await isCodeRootThere(fs, project, codeRoot))) await fs.mkdir(codeRoot);
}

/** False for the default folder that is still to be made. Fails when the folder is gone. */
export async function isCodeRootThere(
  fs: FolderAccess,
  project: Project | null | undefined,
  codeRoot: string,
): Promise<boolean> {
  // What lives in the page is always there.
  if (!isAbsoluteCodeRoot(codeRoot)) return true;
  const { exists, isDirectory } = await lookAt(fs, codeRoot).catch((error: unknown) => {
    // People grant access to folders, on each computer anew.
    throw new ExplainedError(errorMessage(error), 'code.folderElsewhere', { cause: error });
  });
  if (isDirectory) return true;
  const projectRoot = project && localRoot(project);
  if (exists || !projectRoot || codeRoot !== defaultCodeRoot(project)) {
    throw folderGone(`Working directory not available: ${codeRoot}`);
  }
  if (!(await lookAt(fs, projectRoot)).isDirectory) {
    throw folderGone(`Project directory not available: ${projectRoot}`);
  }
  return false;
}

/** The host tells nothing of a folder before it is registered. */
export async function lookAt(fs: FolderAccess, folder: string) {
  await fs.registerProjectRoot(folder);
  return fs.stat(folder);
}

const folderGone = (message: string) => new ExplainedError(message, 'code.folderGone');
