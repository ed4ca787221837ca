// Atomic writes: a file is written beside its target and then renamed, so that neither a full disk nor a kill leaves
// half a file under its name. All paths here lead to entries that the scope has let through.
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
/** The errors of a folder in which one may not create files. */
const REFUSED: ReadonlySet<string | undefined> = new Set(['EACCES', 'EPERM']);
const OWN_ONLY = 0o600;

/** Orphaned partial files, the page's own included. */
const LEFTOVER = /^\.quorvel-partial-|\.tmp-\d{13}-\d+$/;

export const isPartial = (name: string): boolean => name.startsWith(PREFIX);
export const partialName = (): string => PREFIX + randomUUID();

const startedAt = Date.now() - process.uptime() * 1_000;

/** Removes the partial files that a killed run has left. Newer ones may belong to other applications. */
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
      // Fails early when the target can't be replaced.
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

  /** The error of a full disk names no path: without one, people couldn't tell which disk it is. */
  private located(error: unknown, place: string): unknown {
    const told = Object.assign(error as Error, { path: (error as NodeJS.ErrnoException).path ?? place });
    return withPath(told, dirname(this.entry.path), dirname(this.target));
  }

  private isBeside = () => dirname(this.path) === dirname(this.entry.path);

  /** The page's temporary file gets the permissions of the file that it is about to replace. */
  private async belongLikeOriginal(): Promise<void> {
    const original = REPLACES.exec(basename(this.entry.path))?.[1];
    if (original === undefined) return;
    const replaced = await lstat(join(dirname(this.entry.path), original)).catch(() => null);
    if (replaced?.isFile()) await belongsLike(this.file, replaced);
  }

  /** Always to be called: removes a file that wasn't placed. */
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
  // When the group can't be kept, its permissions go: they would be another group's.
  const wanted = hasGroup ? mode : mode & ~0o070;
  // Some disks have one mode for all files, and refuse any other.
  const hasMode = own.mode === wanted || (await isGiven(file.chmod(wanted)));
  return hasGroup && hasOwner && hasMode;
}

const isGiven = (change: Promise<void>): Promise<boolean> =>
  change.then(
    () => true,
    () => false,
  );

/** Overwrites a file in place. What goes beyond its old length is written first: a full disk changes nothing. */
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
  // A rename would replace a read-only file too.
  await access(entry, constants.W_OK);
  return present;
}

/**
 * Removes an entry, a folder all or nothing: one in which another program holds something stays complete. It is renamed
 * first, so that nobody ever sees half of it.
 */
export async function removeWhole(entry: string): Promise<void> {
  if (!(await lstat(entry)).isDirectory()) return removeFile(entry);
  const aside = join(dirname(entry), partialName());
  await replace(entry, aside);
  try {
    await remove(aside);
  } catch (error) {
    // Rolled back: what can't be removed stays visible.
    await replace(aside, entry).catch(() => {});
    throw withPath(refusalOf(error), aside, entry);
  }
}

/** `rm` takes a file that it may not remove for a folder, and reports ENOTDIR in place of EPERM. */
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
    // Windows can't flush a file that is open for reading only.
    await copy.sync().catch(() => {});
    await copy.close();
    await moveToNewFile(partial, target);
  } catch (error) {
    await remove(partial).catch(() => {});
    throw error;
  }
}

/** Moves a file within its volume, and never overwrites either. */
export async function moveToNewFile(source: string, target: string): Promise<void> {
  if (await isLinked(source, target)) {
    await unlink(source).catch(async (error: unknown) => {
      await unlink(target);
      throw error;
    });
    return;
  }
  // Without hard links, an empty file reserves the name.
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
