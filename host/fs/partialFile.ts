// Files get their place only when they are whole: they are written beside it and then renamed, so that neither a full
// disk nor a kill leaves half a file under its name. All paths here lead to entries that the scope has let through.
import { randomUUID } from 'node:crypto';
import { constants, type Stats } from 'node:fs';
import { access, copyFile, type FileHandle, link, lstat, open, readdir, stat, unlink } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, dirname, join } from 'node:path';
import { errorCode } from '../../shared/errorCode';
import { systemError } from '../systemErrors';
import { assertFile } from './drives';
import { type HeldEntry, type PathScope, withPath } from './pathScope';
import { remove, removeFile, replace } from './retry';

const PREFIX = '.quorvel-partial-';
/** A folder's answer to people who may not make anything in it. */
const REFUSED: ReadonlySet<string | undefined> = new Set(['EACCES', 'EPERM']);
const OWN_ONLY = 0o600;

/** Also what the page itself leaves behind when it is killed. */
const LEFTOVER = /^\.quorvel-partial-|\.tmp-\d{13}-\d+$/;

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

/** The page's own way to replace a file: it writes `a.json.tmp-…` and renames that. */
const REPLACES = /^(.+)\.tmp-\d{13}-\d+$/;

/** The new contents of a file, until they take its place. */
export class PartialFile {
  readonly file: FileHandle;
  private readonly target: string;
  private readonly entry: HeldEntry;
  private readonly path: string;
  private isPlaced = false;

  private constructor(target: string, entry: HeldEntry, path: string, file: FileHandle) {
    this.target = target;
    this.entry = entry;
    this.path = path;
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
      const present = await replaceableFile(entry.path);
      const path = join(dirname(entry.path), partialName());
      const file = await open(path, 'wx+').catch((error: unknown) => {
        if (present && REFUSED.has(errorCode(error))) return null;
        throw error;
      });
      if (file) return new PartialFile(target, entry, path, file);
      // People may write this file, but make none beside it.
      const elsewhere = join(tmpdir(), partialName());
      return new PartialFile(target, entry, elsewhere, await open(elsewhere, 'wx+', OWN_ONLY));
    } catch (error) {
      entry.release();
      throw withPath(error, dirname(entry.path), dirname(target));
    }
  }

  /** Adds to what is there. */
  async append(contents: string | Uint8Array): Promise<void> {
    try {
      await this.file.appendFile(contents);
    } catch (error) {
      throw this.located(error, this.path);
    }
  }

  /** Takes the target's place. A file that stood there keeps its owner, its group and its permissions. */
  async place(): Promise<void> {
    try {
      const replaced = await replaceableFile(this.entry.path);
      const mayReplace = !replaced || (this.isBeside() && (await belongsLike(this.file, replaced)));
      if (!replaced) await this.belongLikeOriginal();
      // Else a power cut can leave an empty file behind the rename.
      await this.file.sync();
      await this.entry.check();
      if (!mayReplace) return await writeInto(this.entry.path, this.file);
      await this.file.close();
      await replace(this.path, this.entry.path);
      this.isPlaced = true;
    } catch (error) {
      throw this.located(error, this.entry.path);
    }
  }

  /** Of a full disk the system doesn't say by itself which one it is. */
  private located(error: unknown, place: string): unknown {
    const told = Object.assign(error as Error, { path: (error as NodeJS.ErrnoException).path ?? place });
    return withPath(told, dirname(this.entry.path), dirname(this.target));
  }

  private isBeside = () => dirname(this.path) === dirname(this.entry.path);

  /** What is about to replace another file is as private as that. */
  private async belongLikeOriginal(): Promise<void> {
    const original = REPLACES.exec(basename(this.entry.path))?.[1];
    if (original === undefined) return;
    const replaced = await lstat(join(dirname(this.entry.path), original)).catch(() => null);
    if (replaced?.isFile()) await belongsLike(this.file, replaced);
  }

  /** To be called in any case; takes away what has not got its place. */
  async end(): Promise<void> {
    if (!this.isPlaced) {
      await this.file.close();
      await remove(this.path).catch(() => {});
    }
    this.entry.release();
  }
}

/** Whether the file could be given the owner, the group and the permissions of another one. */
async function belongsLike(file: FileHandle, { uid, gid, mode }: Stats): Promise<boolean> {
  if (process.platform === 'win32') return true;
  const own = await file.stat();
  const hasGroup = own.gid === gid || (await isGiven(file.chown(own.uid, gid)));
  const hasOwner = own.uid === uid || (await isGiven(file.chown(uid, gid)));
  // What the one group may do isn't every other group's business.
  const wanted = hasGroup ? mode : mode & ~0o070;
  // Some disks have one for all files, and refuse any other.
  const hasMode = own.mode === wanted || (await isGiven(file.chmod(wanted)));
  return hasGroup && hasOwner && hasMode;
}

const isGiven = (change: Promise<void>): Promise<boolean> =>
  change.then(
    () => true,
    () => false,
  );

/**
 * Writes the contents of one file into another, which stays the one that it is. What needs new room is written first: a
 * full disk changes nothing.
 */
async function writeInto(target: string, from: FileHandle): Promise<void> {
  const to = await open(target, constants.O_RDWR | constants.O_NOFOLLOW);
  try {
    const [{ size }, { size: earlier }] = [await from.stat(), await to.stat()];
    try {
      await copyRange(from, to, earlier, size);
      await to.sync();
    } catch (error) {
      await to.truncate(earlier);
      throw error;
    }
    await copyRange(from, to, 0, Math.min(earlier, size));
    await to.truncate(size);
    await to.sync();
  } finally {
    await to.close();
  }
}

async function copyRange(from: FileHandle, to: FileHandle, start: number, end: number): Promise<void> {
  const piece = Buffer.allocUnsafe(1_048_576);
  for (let position = start; position < end; ) {
    const { bytesRead } = await from.read(piece, 0, Math.min(piece.length, end - position), position);
    if (bytesRead === 0) throw systemError('EIO', 'read', 'a file on its way');
    for (let written = 0; written < bytesRead; ) {
      written += (await to.write(piece, written, bytesRead - written, position + written)).bytesWritten;
    }
    position += bytesRead;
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
  if (!(await lstat(entry)).isDirectory()) return removeFile(entry);
  const aside = join(dirname(entry), partialName());
  await replace(entry, aside);
  try {
    await remove(aside);
  } catch (error) {
    // What may not be removed isn't hidden from the person either.
    await replace(aside, entry).catch(() => {});
    throw withPath(refusalOf(error), aside, entry);
  }
}

/** What may not be removed is looked into as if it were a folder, and a file then says no more than that it is none. */
function refusalOf(error: unknown): unknown {
  const { code, path = '' } = error as NodeJS.ErrnoException;
  return code === 'ENOTDIR' ? systemError('EPERM', 'unlink', path) : error;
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

/** Where everybody may make files, but only their owners may take them away, as in `/tmp`. */
const STICKY = 0o1000;

/**
 * Unlike a rename, a hard link fails when a file has appeared at the target meanwhile. Not every file system has them, and
 * on Windows a file that another program has open would keep both names, as would somebody else's in a sticky folder.
 */
async function isLinked(source: string, target: string): Promise<boolean> {
  if (process.platform === 'win32' || (await stat(dirname(source))).mode & STICKY) return false;
  try {
    await link(source, target);
    return true;
  } catch (error) {
    if (errorCode(error) === 'EEXIST' || errorCode(error) === 'EXDEV') throw error;
    return false;
  }
}
