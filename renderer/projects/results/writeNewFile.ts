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

interface ClaimedFile {
  path: string;
  /** Call it once the file is there, or never will be. */
  release(): void;
}

/** Finds a name that no other file has or is about to get. */
export async function claimNewFile(fs: ScopedFileSystem, { folder, name }: NewFile): Promise<ClaimedFile> {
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
  return { path, release: () => claimed.delete(comparablePath(path)) };
}

/** Writes a file under such a name, and gives what `write` gives. */
export async function writeNewFile<T>(
  fs: ScopedFileSystem,
  file: NewFile,
  write: (path: string) => Promise<T>,
): Promise<T> {
  const { path, release } = await claimNewFile(fs, file);
  try {
    return await write(path);
  } finally {
    release();
  }
}
