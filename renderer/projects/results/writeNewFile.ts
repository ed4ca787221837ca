import type { ScopedFileSystem } from '../../core/ports/scopedFileSystem';
import { uniqueFilePath } from '../model/files/freeNames';
import { comparablePath } from '../model/files/paths';

/** Files that are on their way. Many services write into one folder, and a download takes its time. */
const claimed = new Set<string>();

interface NewFile {
  folder: string;
  /** The wanted name; a number is added when it is taken. */
  name: string;
}

/** Writes a file under a name that no other file has or is about to get, and gives what `write` gives. */
export async function writeNewFile<T>(
  fs: ScopedFileSystem,
  { folder, name }: NewFile,
  write: (path: string) => Promise<T>,
): Promise<T> {
  await fs.mkdir(folder);
  const isTaken = async (path: string) => {
    const key = comparablePath(path);
    if (claimed.has(key)) return true;
    // Claimed before the disk is asked, so that nobody else asks for the same name meanwhile.
    claimed.add(key);
    const exists = await fs.exists(path).catch((failure: unknown) => {
      claimed.delete(key);
      throw failure;
    });
    if (exists) claimed.delete(key);
    return exists;
  };
  const path = await uniqueFilePath(isTaken, folder, name);
  try {
    return await write(path);
  } finally {
    claimed.delete(comparablePath(path));
  }
}
