import { errorCode } from '../../shared/errorCode';
import type { ScopedFileSystem } from './ports/scopedFileSystem';

/**
 * The one way in which stores read their files: the text, or null where there is none. It rejects when the file can't be
 * reached, for it may be sound: nobody may take it for an empty one, nor write over it.
 */
export async function readText(fs: Pick<ScopedFileSystem, 'readTextFile'>, path: string): Promise<string | null> {
  try {
    return await fs.readTextFile(path);
  } catch (error) {
    if (errorCode(error) === 'ENOENT') return null;
    throw error;
  }
}
