// Files get their place only when they are whole: they are written beside it and then renamed, so that neither a full
// disk nor a kill leaves half a file under its name. All paths here lead to entries that the scope has let through.
import { randomUUID } from 'node:crypto';
import { constants, type Stats } from 'node:fs';
import { access, copyFile, type FileHandle, link, lstat, open, readdir, unlink } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { errorCode } from '../errorCode';
import { systemError } from '../systemErrors';
import { assertFile } from './drives';
import { type HeldEntry, type PathScope, withPath } from './pathScope';
import { remove, replace } from './patiently';

const PREFIX = '.quorvel-partial-';
/** Also what earlier versions and the page itself leave behind when they are killed. */
const LEFTOVER = /^\.quorvel-partial-|^\.download-[0-9a-f-]{36}$|\.tmp-\d{13}-\d+$/;

export const isPartial = (name: string): boolean => name.startsWith(PREFIX);
export const partialName = (): string => PREFIX + randomUUID();

const startedAt = Date.now() - process.uptime() * 1_000;

/** Removes what was on its way when an earlier run was killed. What other applications write now is younger. */
export async function removeOldPartials(folder: string): Promise<void> {
  for (const name of await readdir(folder)) {
    if (!LEFTOVER.test(name)) continue;
    const entry = join(folder, name);
    const { mtimeMs } = await lstat(entry);
    if (mtimeMs < startedAt) await remove(entry);
  }
}

/** The new contents of a file, until they take its place. */
export class PartialFile {
  readonly file: FileHandle;
  readonly #target: string;
  readonly #entry: HeldEntry;
  readonly #path: string;
  #isPlaced = false;

  private constructor(target: string, entry: HeldEntry, path: string, file: FileHandle) {
    this.#target = target;
    this.#entry = entry;
    this.#path = path;
    this.file = file;
  }

  /** For the file at this physical place, which may not exist yet, nor its folder. */
  static async create(scope: PathScope, target: string): Promise<PartialFile> {
    const entry = await scope.hold(target).catch(async (error: unknown) => {
      if (errorCode(error) !== 'ENOENT') throw error;
      await scope.makeFolderOf(target);
      return scope.hold(target);
    });
    try {
      // What can't be replaced is better known before much is written.
      await replaceableFile(entry.path);
      const path = join(dirname(entry.path), partialName());
      return new PartialFile(target, entry, path, await open(path, 'wx+'));
    } catch (error) {
      entry.release();
      throw withPath(error, dirname(entry.path), dirname(target));
    }
  }

  /** Takes the target's place, with the permissions and the owner of the file that stood there. */
  async place(): Promise<void> {
    try {
      const replaced = await replaceableFile(this.#entry.path);
      if (replaced) {
        // Only the system's administrator may give files away, and not every disk keeps permissions.
        const isOwn = replaced.uid === process.geteuid?.() && replaced.gid === process.getegid?.();
        if (!isOwn) await this.file.chown(replaced.uid, replaced.gid).catch(() => {});
        await this.file.chmod(replaced.mode).catch(() => {});
      }
      // Else a power cut can leave an empty file behind the rename.
      await this.file.sync();
      await this.file.close();
      await this.#entry.check();
      await replace(this.#path, this.#entry.path);
      this.#isPlaced = true;
    } catch (error) {
      throw withPath(error, dirname(this.#path), dirname(this.#target));
    }
  }

  /** To be called in any case; takes away what has not got its place. */
  async end(): Promise<void> {
    if (!this.#isPlaced) {
      await this.file.close();
      await remove(this.#path).catch(() => {});
    }
    this.#entry.release();
  }
}

/** What stands at an entry that is about to be written; null when there is nothing yet. */
async function replaceableFile(entry: string): Promise<Stats | null> {
  const present = await lstat(entry).catch((error: unknown) => {
    if (errorCode(error) === 'ENOENT') return null;
    throw error;
  });
  if (!present) return null;
  assertFile(present, entry);
  // A rename takes no notice of a file that may only be read.
  await access(entry, constants.W_OK);
  return present;
}

/**
 * Takes an entry away, a folder as a whole: one in which another program holds something stays complete. It is set aside
 * first, so that nobody ever sees half of it.
 */
export async function removeWhole(entry: string): Promise<void> {
  if (!(await lstat(entry)).isDirectory()) return remove(entry);
  const aside = join(dirname(entry), partialName());
  await replace(entry, aside);
  try {
    await remove(aside);
  } catch (error) {
    // What may not be removed isn't hidden from the person either.
    await replace(aside, entry).catch(() => {});
    throw error;
  }
}

/** Never overwrites: fails with `EEXIST` when there is anything at the target. */
export async function copyToNewFile(source: string, target: string): Promise<void> {
  const partial = join(dirname(target), partialName());
  try {
    if (await lstat(target).catch(() => null)) throw systemError('EEXIST', 'copyfile', target);
    await copyFile(source, partial, constants.COPYFILE_EXCL | constants.COPYFILE_FICLONE);
    const copy = await open(partial);
    // Windows flushes only what may be written.
    await copy.sync().catch(() => {});
    await copy.close();
    await moveToNewFile(partial, target);
  } catch (error) {
    await remove(partial).catch(() => {});
    throw error;
  }
}

/** The same for a file of the same volume. */
export async function moveToNewFile(source: string, target: string): Promise<void> {
  if (await isLinked(source, target)) {
    await unlink(source).catch(async (error: unknown) => {
      await unlink(target);
      throw error;
    });
    return;
  }
  // An empty file takes the name until it is replaced.
  await (await open(target, 'wx')).close();
  await replace(source, target).catch(async (error: unknown) => {
    await remove(target);
    throw error;
  });
}

/**
 * Unlike a rename, a hard link fails when a file has appeared at the target meanwhile. Not every file system has them, and
 * on Windows a file that another program has open would keep both names.
 */
async function isLinked(source: string, target: string): Promise<boolean> {
  if (process.platform === 'win32') return false;
  try {
    await link(source, target);
    return true;
  } catch (error) {
    if (errorCode(error) === 'EEXIST' || errorCode(error) === 'EXDEV') throw error;
    return false;
  }
}
