import type { ScopedFileSystem } from '../../core/ports/scopedFileSystem';
import { uniqueFilePath } from '../model/files/freeNames';
import { comparablePath, isAtOrBelow, joinPath } from '../model/files/paths';
import { assertProjectFolder } from '../model/files/projectFolder';
import { temporaryPath } from '../model/files/replaceFile';

export interface NewFile {
  folder: string;
  /** The wanted name; a number is added when it is taken. */
  name: string;
  /** The root of the project that the file goes into. Nothing is written where the project isn't any more. */
  projectRoot?: string;
  /**
   * A file with the same contents under the same name is this one: it was saved before, and the application has ended, or
   * the disk has refused, before that was noted.
   */
  mayBeThere?: boolean;
  /** Places that belong to others, as `comparablePath` gives them, also while nothing stands there. */
  kept?: ReadonlySet<string>;
}

/**
 * Gives the path of the new file, which never takes the place of another one: whoever else writes into the folder may do so
 * on another computer. It gets its name once it is whole.
 */
export async function writeNewFile(
  fs: ScopedFileSystem,
  { folder, name, projectRoot, mayBeThere = false, kept }: NewFile,
  write: (path: string) => Promise<unknown>,
): Promise<string> {
  if (projectRoot !== undefined) await assertProjectFolder(fs, projectRoot);
  await fs.mkdir(folder);
  const arriving = temporaryPath(joinPath(folder, `.${crypto.randomUUID()}`));
  try {
    await write(arriving);
    if (projectRoot !== undefined) await assertStillThere(fs, projectRoot, arriving);
    const isTaken = async (path: string) => {
      if (kept?.has(comparablePath(path))) return true;
      if (await fs.moveToNew(arriving, path)) return false;
      return !(mayBeThere && (await haveSameContents(fs, arriving, path)));
    };
    return await uniqueFilePath(isTaken, folder, name);
  } finally {
    // It is still there when it couldn't be finished, and when it was there before.
    await fs.delete(arriving).catch(() => {});
  }
}

async function haveSameContents(fs: ScopedFileSystem, one: string, other: string): Promise<boolean> {
  const [{ size }, present] = await Promise.all([fs.stat(one), fs.stat(other)]);
  if (!present.isFile || present.size !== size) return false;
  const [bytes, others] = await Promise.all([fs.readFileBytes(one), fs.readFileBytes(other)]);
  return bytes.every((byte, at) => byte === others[at]);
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
