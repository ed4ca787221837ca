import type { ScopedFileSystem } from '../../core/ports/scopedFileSystem';
import { uniqueFilePaths } from '../model/files/freeNames';
import { comparablePath, isAtOrBelow, joinPath } from '../model/files/paths';
import { assertProjectFolder } from '../model/files/projectFolder';
import { temporaryPath } from '../model/files/replaceFile';

interface Place {
  folder: string;
  /** The root of the project that the files go into. Nothing is written where the project isn't any more. */
  projectRoot?: string;
  /**
   * A file with the same contents under the same name is this one: it was saved before, and the application has ended, or
   * the disk has refused, before that was noted.
   */
  mayBeThere?: boolean;
  /** Places that belong to others, as `comparablePath` gives them, also while nothing stands there. */
  kept?: ReadonlySet<string>;
}

export interface NewFile extends Place {
  /** The wanted name; a number is added when it is taken. */
  name: string;
}

type Write = (path: string) => Promise<unknown>;

/**
 * Gives the path of the new file, which never takes the place of another one: whoever else writes into the folder may do so
 * on another computer. It gets its name once it is whole.
 */
export async function writeNewFile(fs: ScopedFileSystem, { name, ...place }: NewFile, write: Write): Promise<string> {
  const [path = ''] = await writeNewFiles(fs, place, [{ name, write }]);
  return path;
}

/** As `writeNewFile`, for files that belong together: they get the same number. */
export async function writeNewFiles(
  fs: ScopedFileSystem,
  { folder, projectRoot, mayBeThere = false, kept }: Place,
  files: readonly { name: string; write: Write }[],
): Promise<string[]> {
  if (projectRoot !== undefined) await assertProjectFolder(fs, projectRoot);
  await fs.mkdir(folder);
  const arriving = files.map((file) => ({ ...file, from: temporaryPath(joinPath(folder, `.${crypto.randomUUID()}`)) }));
  try {
    for (const { write, from } of arriving) await write(from);
    if (projectRoot !== undefined) await assertStillThere(fs, projectRoot, folder, arriving);
    const areTaken = async (paths: string[]) => {
      if (paths.some((path) => kept?.has(comparablePath(path)))) return true;
      // Checked before the first move: other programs must not see one file under a number that is taken for the next.
      if (paths.length > 1 && (await Promise.all(paths.map((path) => fs.exists(path)))).includes(true)) return true;
      const moved: { from: string; path: string }[] = [];
      for (const [at, { from }] of arriving.entries()) {
        const path = paths[at] ?? '';
        if (await fs.moveToNew(from, path)) moved.push({ from, path });
        else if (!mayBeThere || !(await haveSameContents(fs, from, path))) {
          for (const back of moved) await fs.moveToNew(back.path, back.from);
          return true;
        }
      }
      return false;
    };
    const names = files.map(({ name }) => name);
    return await uniqueFilePaths(areTaken, folder, names);
  } finally {
    // Temporary files are left when a write has failed, or when the same file was there before.
    for (const { from } of arriving) await fs.delete(from).catch(() => {});
  }
}

async function haveSameContents(fs: ScopedFileSystem, one: string, other: string): Promise<boolean> {
  const [{ size }, present] = await Promise.all([fs.stat(one), fs.stat(other)]);
  if (!present.isFile || present.size !== size) return false;
  const [bytes, others] = await Promise.all([fs.readFileBytes(one), fs.readFileBytes(other)]);
  return bytes.every((byte, at) => byte === others[at]);
}

/** A download that ends after the project has moved leaves an orphaned folder at the old place, which is removed. */
async function assertStillThere(
  fs: ScopedFileSystem,
  projectRoot: string,
  place: string,
  files: readonly { from: string }[],
): Promise<void> {
  try {
    await assertProjectFolder(fs, projectRoot);
  } catch (failure) {
    for (const { from } of files) await fs.delete(from);
    let folder = place;
    while (isAtOrBelow(folder, projectRoot) && (await fs.listDir(folder)).length === 0) {
      await fs.delete(folder);
      folder = parentOf(folder);
    }
    throw failure;
  }
}

const parentOf = (path: string) => path.replace(/[/\\]+[^/\\]*$/, '');
