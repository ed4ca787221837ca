import { constants, readlinkSync } from 'node:fs';
import { type FileHandle, lstat, mkdir, open, readdir } from 'node:fs/promises';
import path from 'node:path';
import { errorCode } from '../../shared/errorCode';
import { systemError } from '../systemErrors';
import { realPathOf, realPathSync, statusOf } from './drives';
import { PASSING } from './retry';

/** Answers the real path of an allowed one, and fails for any other. */
export type ScopeTest = (path: string) => Promise<string>;

/** Nothing can exist under a name that is too long; whoever uses the path hears that from the system. */
const NOTHING_THERE: ReadonlySet<string | undefined> = new Set(['ENOENT', 'ENAMETOOLONG']);
/** Temporary errors: the path may be good, but it or its drive doesn't answer at the moment. */
const OUT_OF_REACH: ReadonlySet<string | undefined> = new Set([
  ...PASSING,
  'ENXIO',
  'ENODEV',
  'ESTALE',
  'ENOTCONN',
  'ETIMEDOUT',
  'EHOSTDOWN',
  'EHOSTUNREACH',
]);

/**
 * Where a path really leads, with every link resolved, also when its last parts don't exist yet. A dangling link fails:
 * nobody can tell where a write through it would end.
 */
export async function physicalPath(target: string): Promise<string> {
  let existing = path.resolve(target);
  const missing: string[] = [];
  for (;;) {
    try {
      const found = await realPathOf(existing);
      const [name = '', ...below] = missing;
      const spelled = await otherSpelling(found, name);
      return spelled ? physicalPath(path.join(found, spelled, ...below)) : path.join(found, ...missing);
    } catch (error) {
      const parent = path.dirname(existing);
      if (!NOTHING_THERE.has(errorCode(error)) || parent === existing || (await isThere(existing))) throw error;
      missing.unshift(path.basename(existing));
      existing = parent;
    }
  }
}

/** The same name in another Unicode normalisation: archives of a Mac can bring "é" or "한" decomposed. */
async function otherSpelling(folder: string, name: string): Promise<string | undefined> {
  if (/^[ -~]*$/.test(name)) return undefined;
  const names = await readdir(folder).catch(() => []);
  return names.find((other) => other !== name && other.normalize() === name.normalize());
}

/** As `physicalPath`, but null for a path that can't be resolved though its drive answers. */
export const knownPlace = (target: string): Promise<string | null> =>
  physicalPath(target).catch((error: unknown) => {
    if (OUT_OF_REACH.has(errorCode(error))) throw error;
    return null;
  });

/** True for a dangling link too. */
const isThere = (entry: string): Promise<boolean> =>
  statusOf(entry).then(
    () => true,
    () => false,
  );

/** Whether `target` is `root` or lies below it; both are taken as they are written, links are not followed. */
export function isWithin(root: string, target: string, platform: NodeJS.Platform = process.platform): boolean {
  return isWithinOneOf(new Set([comparable(root, platform)]), target, platform);
}

/** The form in which paths of a system are compared. Some disks of macOS decompose a "한". */
function comparable(target: string, platform: NodeJS.Platform): string {
  if (platform === 'win32') return path.win32.resolve(target).toLowerCase();
  const absolute = path.posix.resolve(target);
  return platform === 'darwin' ? absolute.normalize() : absolute;
}

/** Walks up from the target, so that the time doesn't grow with the number of roots. */
function isWithinOneOf(roots: ReadonlySet<string>, target: string, platform: NodeJS.Platform): boolean {
  const { dirname } = platform === 'win32' ? path.win32 : path.posix;
  let folder = comparable(target, platform);
  while (!roots.has(folder)) {
    const parent = dirname(folder);
    if (parent === folder) return false;
    folder = parent;
  }
  return true;
}

/** Letter case never opens a closed folder, whatever the file system makes of it. */
const isWithinAnyCase = (root: string, target: string): boolean => isWithin(root.toLowerCase(), target.toLowerCase());

export class OutsideScopeError extends Error {
  constructor(absolutePath: string) {
    super(`Path is outside the allowed scope: ${absolutePath}`);
  }
}

/** An entry that is about to be changed. */
export interface HeldEntry {
  /** The way to it; its siblings are reached the same way. */
  path: string;
  /** Fails when its folder is no longer where it was. */
  check(): Promise<void>;
  release(): void;
}

/** A path to what was opened at `path`. On Linux no link that is put in its way meanwhile can redirect it (a race). */
export const openedPath = ({ fd }: FileHandle, path: string): string =>
  process.platform === 'linux' ? `/proc/self/fd/${fd}` : path;

/** The folders that file operations may touch, and the closed ones among them that they never may. */
export class PathScope {
  private readonly roots = new Set<string>();
  /** The roots that aren't the application's own. */
  private readonly granted = new Set<string>();
  private readonly closed: readonly string[];
  private readonly platform: NodeJS.Platform;

  /** All of these folders exist. */
  constructor(open: string, closed: readonly string[], platform: NodeJS.Platform = process.platform) {
    this.platform = platform;
    this.closed = closed.map(realPathSync);
    this.roots.add(comparable(realPathSync(open), platform));
  }

  /** A root is pinned at its physical place: changing a link in its path afterwards grants nothing new. */
  add(physical: string): void {
    const root = comparable(physical, this.platform);
    if (this.roots.has(root)) return;
    this.roots.add(root);
    this.granted.add(root);
  }

  isClosed(physical: string): boolean {
    return this.closed.some((folder) => isWithinAnyCase(folder, physical));
  }

  private holds(physical: string): boolean {
    return !this.isClosed(physical) && isWithinOneOf(this.roots, physical, this.platform);
  }

  /** Answers where an allowed path really leads. */
  async locate(target: string): Promise<string> {
    const physical = await knownPlace(target);
    if (physical === null || !this.holds(physical)) throw new OutsideScopeError(path.resolve(target));
    return physical;
  }

  /** For what changes the entry itself: a link, then, and not what it leads to. */
  async locateEntry(target: string): Promise<string> {
    await this.locate(target);
    const absolute = path.resolve(target);
    return path.join(await physicalPath(path.dirname(absolute)), path.basename(absolute));
  }

  /** For removing or moving an entry: a folder around a closed one has to stay where it is. */
  async locateRemovable(target: string): Promise<string> {
    const physical = await this.locate(target);
    if (this.closed.some((folder) => isWithinAnyCase(physical, folder)))
      throw new OutsideScopeError(path.resolve(target));
    return this.locateEntry(target);
  }

  /**
   * Opens the folder around the entry at this physical place. On Linux the entry is then reached through the opened folder,
   * so that a link which somebody puts in the way meanwhile can't lead a write out of the scope.
   */
  async hold(physical: string): Promise<HeldEntry> {
    const parent = path.dirname(physical);
    const name = path.basename(physical);
    if (this.platform !== 'linux') {
      const comparableParent = comparable(parent, this.platform);
      const check = async () => {
        const place = comparable(await realPathOf(parent), this.platform);
        if (place !== comparableParent) throw new OutsideScopeError(physical);
      };
      await check();
      return { path: physical, check, release: () => {} };
    }
    const folder = await open(parent, constants.O_RDONLY | constants.O_DIRECTORY);
    const opened = openedPath(folder, parent);
    const release = () => void folder.close().catch(() => {});
    const place = readlinkSync(opened);
    if (!this.holds(path.join(place, name))) {
      release();
      throw new OutsideScopeError(physical);
    }
    const check = async () => {
      if (readlinkSync(opened) !== place) throw systemError('ENOENT', 'rename', parent);
    };
    return { path: path.join(opened, name), check, release };
  }

  /**
   * Opens the file at this physical place for reading. A link that somebody has put in the way meanwhile doesn't count:
   * what was opened has to lie in the scope. Nobody waits for the other end of a pipe.
   */
  async openFile(physical: string): Promise<FileHandle> {
    const file = await open(physical, constants.O_RDONLY | constants.O_NONBLOCK | constants.O_NOFOLLOW);
    try {
      const place =
        process.platform === 'linux' ? readlinkSync(openedPath(file, physical)) : await realPathOf(physical);
      if (!this.holds(place)) throw new OutsideScopeError(physical);
      return file;
    } catch (error) {
      await file.close();
      throw error;
    }
  }

  /** Runs `use` with the way to the entry at this physical place. */
  async reach<Result>(physical: string, use: (entry: string) => Promise<Result>): Promise<Result> {
    const entry = await this.hold(physical);
    try {
      return await use(entry.path);
    } catch (error) {
      throw withPath(error, path.dirname(entry.path), path.dirname(physical));
    } finally {
      entry.release();
    }
  }

  /** Makes the folder and its missing parents. */
  async makeFolder(physical: string): Promise<void> {
    const make = () => this.reach(physical, (entry) => mkdir(entry).catch(unlessFolder(entry)));
    try {
      await make();
    } catch (error) {
      if (errorCode(error) !== 'ENOENT') throw error;
      await this.makeFolderOf(physical);
      await make();
    }
  }

  /**
   * Makes the folder in which an entry is to get its place. One that was picked or registered is never made again: it has
   * been moved or deleted, or its drive has been taken away, and a second one at the old place would hide that.
   */
  async makeFolderOf(physical: string): Promise<void> {
    const folder = path.dirname(physical);
    if (this.granted.has(comparable(folder, this.platform)) || !this.holds(folder)) await lstat(folder);
    else await this.makeFolder(folder);
  }
}

/** Errors name the path that the system was given: `from` becomes `to`, which people know. */
export function withPath(error: unknown, from: string, to: string): unknown {
  const told = error as { path?: unknown; dest?: unknown };
  for (const key of ['path', 'dest'] as const) {
    const value = told?.[key];
    if (typeof value === 'string' && `${value}/`.startsWith(`${from}/`)) told[key] = to + value.slice(from.length);
  }
  return error;
}

const unlessFolder = (entry: string) => async (error: unknown) => {
  if (errorCode(error) !== 'EEXIST' || !(await lstat(entry)).isDirectory()) throw error;
};
