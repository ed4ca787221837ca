import type { ScopedFileSystem } from '../../core/ports/scopedFileSystem';
import { uniqueFilePath } from '../model/files/freeNames';
import { comparablePath, isAtOrBelow } from '../model/files/paths';
import { assertProjectFolder } from '../model/files/projectFolder';

/** Files that are on their way. Many services write into one folder, and a download takes its time. */
const claimed = new Set<string>();

export interface NewFile {
  folder: string;
  /** The wanted name; a number is added when it is taken. */
  name: string;
  /** The root of the project that the file goes into. Nothing is written where the project isn't any more. */
  projectRoot?: string;
}

interface ClaimedFile {
  path: string;
  /** Gives what `write` gives. The name is free again then. */
  write<T>(write: (path: string) => Promise<T>): Promise<T>;
  /** For a file that is not going to be written. */
  release(): void;
}

/** Finds a name that no other file has or is about to get. */
export async function claimNewFile(fs: ScopedFileSystem, { folder, name, projectRoot }: NewFile): Promise<ClaimedFile> {
  if (projectRoot !== undefined) await assertProjectFolder(fs, projectRoot);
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
  const release = () => void claimed.delete(comparablePath(path));
  return {
    path,
    release,
    write: async (write) => {
      try {
        if (projectRoot !== undefined) await assertProjectFolder(fs, projectRoot);
        const result = await write(path);
        if (projectRoot !== undefined) await assertStillThere(fs, projectRoot, path);
        return result;
      } finally {
        release();
      }
    },
  };
}

/** Writes a file under such a name, and gives what `write` gives. */
export async function writeNewFile<T>(
  fs: ScopedFileSystem,
  file: NewFile,
  write: (path: string) => Promise<T>,
): Promise<T> {
  return (await claimNewFile(fs, file)).write(write);
}

/** A download that ends after the project has moved begins a new folder at the old place: it is taken back. */
async function assertStillThere(fs: ScopedFileSystem, projectRoot: string, path: string): Promise<void> {
  try {
    await assertProjectFolder(fs, projectRoot);
  } catch (failure) {
    await fs.delete(path);
    let folder = parentOf(path);
    while (isAtOrBelow(folder, projectRoot) && (await fs.listDir(folder)).length === 0) {
      await fs.delete(folder);
      folder = parentOf(folder);
    }
    throw failure;
  }
}

const parentOf = (path: string) => path.replace(/[/\\]+[^/\\]*$/, '');
