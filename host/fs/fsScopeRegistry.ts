import { mkdirSync, realpathSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { GrantedFolders } from './grantedFolders';
import { isWithin, OutsideScopeError, PathScope, physicalPath } from './pathScope';

interface FsScopeOptions {
  userDataDir: string;
  /** Below user-data; holds the session cookies. */
  profileDir: string;
  platform?: NodeJS.Platform;
}

/**
 * Decides for the whole host which paths the page may work on: the user-data folder and what the user picked, now or
 * in an earlier run. The browser profile and the record of picked folders lie in user-data too and stay closed.
 */
export class FsScopeRegistry {
  readonly userDataDir: string;
  readonly #platform: NodeJS.Platform;
  readonly #granted: GrantedFolders;
  readonly #scope: PathScope;

  constructor({ userDataDir, profileDir, platform = process.platform }: FsScopeOptions) {
    this.userDataDir = resolve(userDataDir);
    this.#platform = platform;
    // Both closed folders exist from here on, so that no other spelling of their names can be taken for a new folder.
    const recordDir = join(this.userDataDir, 'permissions');
    this.#granted = new GrantedFolders(join(recordDir, 'granted-folders.json'));
    mkdirSync(profileDir, { recursive: true });
    this.#scope = new PathScope([recordDir, profileDir], platform);
    this.#scope.add(this.userDataDir);
  }

  assertAllowed(target: string): string {
    return this.#scope.assertAllowed(target);
  }

  assertRemovable(target: string): string {
    return this.#scope.assertRemovable(target);
  }

  /** Answers the real path of an existing file or folder, once both the path and the place it leads to are allowed. */
  readonly assertUploadPath = (target: string): string =>
    this.#scope.assertAllowed(realpathSync.native(this.#scope.assertAllowed(target)));

  /** For a folder of the application's own, below user-data. */
  createOwnFolder(...names: string[]): string {
    const folder = join(this.userDataDir, ...names);
    mkdirSync(folder, { recursive: true });
    this.#scope.add(folder);
    return folder;
  }

  /** For a folder that the user picked in a dialog: good for this run and, through the record, for later ones. */
  grantPicked(folder: string): string {
    const absolute = resolve(folder);
    this.#granted.add(physicalPath(absolute));
    this.#scope.add(absolute);
    return absolute;
  }

  /** For a folder that the page knows from its own records: it must lie in a picked one or in user-data. */
  registerProjectRoot(folder: string): string {
    const absolute = resolve(folder);
    if (!this.#mayRegister(absolute)) throw new OutsideScopeError(absolute);
    this.#scope.add(absolute);
    return absolute;
  }

  #mayRegister(absolute: string): boolean {
    try {
      const physical = physicalPath(absolute);
      const sources = [physicalPath(this.userDataDir), ...this.#granted.list()];
      return !this.#scope.isClosed(physical) && sources.some((source) => isWithin(source, physical, this.#platform));
    } catch {
      return false;
    }
  }
}
