import type { ScopedFileSystem } from '../../core/ports/scopedFileSystem';
import type { Project } from '../../projects/model/project';

/** Makes the code folder available, and the default one if it isn't there yet. Fails when there is nothing to work in. */
export async function prepareCodeRoot(
  _fs: ScopedFileSystem,
  _project: Project | null,
  _codeRoot: string,
): Promise<void> {
  throw new Error('Not built yet.');
}
