import { lstatSync, realpathSync } from 'node:fs';
import path from 'node:path';
import { errorCode } from '../errorCode';

/** Answers the real path of an allowed one, and fails for any other. */
export type ScopeTest = (path: string) => string;

/** Nothing can exist under a name that is too long; whoever uses the path hears that from the system. */
const NOTHING_THERE: ReadonlySet<string | undefined> = new Set(['ENOENT', 'ENAMETOOLONG']);

/**
 * Where a path really leads, with every link resolved, also when its last parts don't exist yet.
 * A link that points nowhere fails: nobody can tell where a write through it would end.
 */
export function physicalPath(target: string): string {
  let existing = path.resolve(target);
  const missing: string[] = [];
  for (;;) {
    try {
      lstatSync(existing);
      break;
    } catch (error) {
      const parent = path.dirname(existing);
      if (!NOTHING_THERE.has(errorCode(error)) || parent === existing) throw error;
      missing.unshift(path.basename(existing));
      existing = parent;
    }
  }
  return path.join(realpathSync.native(existing), ...missing);
}

/** Whether `target` is `root` or lies below it; both are taken as they are written, links are not followed. */
export function isWithin(root: string, target: string, platform: NodeJS.Platform = process.platform): boolean {
  return isWithinOneOf(new Set([comparable(root, platform)]), target, platform);
}

/** The form in which paths of a system are compared. */
function comparable(target: string, platform: NodeJS.Platform): string {
  return platform === 'win32' ? path.win32.resolve(target).toLowerCase() : path.posix.resolve(target);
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

/** The folders that file operations may touch, and the closed ones among them that they never may. */
export class PathScope {
  readonly #roots = new Set<string>();
  readonly #closed: readonly string[];
  readonly #platform: NodeJS.Platform;

  constructor(closedFolders: readonly string[], platform: NodeJS.Platform = process.platform) {
    this.#closed = closedFolders.map(physicalPath);
    this.#platform = platform;
  }

  /** The root is pinned at its physical place: changing a link in its path afterwards grants nothing new. */
  add(folder: string): void {
    this.#roots.add(comparable(physicalPath(folder), this.#platform));
  }

  isClosed(physical: string): boolean {
    return this.#closed.some((folder) => isWithinAnyCase(folder, physical));
  }

  isAllowed(target: string): boolean {
    try {
      const physical = physicalPath(target);
      return !this.isClosed(physical) && isWithinOneOf(this.#roots, physical, this.#platform);
    } catch {
      return false;
    }
  }

  /** Answers the absolute path, links left as they are. */
  assertAllowed(target: string): string {
    const absolute = path.resolve(target);
    if (!this.isAllowed(absolute)) throw new OutsideScopeError(absolute);
    return absolute;
  }

  /** For what takes a path away: a folder around a closed one has to stay where it is. */
  assertRemovable(target: string): string {
    const absolute = this.assertAllowed(target);
    const physical = physicalPath(absolute);
    if (this.#closed.some((folder) => isWithinAnyCase(physical, folder))) throw new OutsideScopeError(absolute);
    return absolute;
  }
}
