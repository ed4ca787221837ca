import { mkdirSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { realPathOf, realPathSync } from './drives';
import { GrantedFolders } from './grantedFolders';
import { isWithin, knownPlace, OutsideScopeError, PathScope, physicalPath } from './pathScope';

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
  private readonly platform: NodeJS.Platform;
  private readonly granted: GrantedFolders;
  readonly scope: PathScope;

  constructor({ userDataDir, profileDir, platform = process.platform }: FsScopeOptions) {
    this.userDataDir = resolve(userDataDir);
    this.platform = platform;
    // Both closed folders exist from here on, so that no other spelling of their names can be taken for a new folder.
    const recordDir = join(this.userDataDir, 'permissions');
    this.granted = new GrantedFolders(join(recordDir, 'granted-folders.json'));
    mkdirSync(profileDir, { recursive: true });
    this.scope = new PathScope(this.userDataDir, [recordDir, profileDir], platform);
  }

  /** Answers the real path of an existing file or folder. */
  readonly assertUploadPath = async (target: string): Promise<string> =>
    this.scope.locate(await realPathOf(await this.scope.locate(target)));

  /** For a folder of the application's own, below user-data. */
  createOwnFolder(...names: string[]): string {
    const folder = join(this.userDataDir, ...names);
    mkdirSync(folder, { recursive: true });
    return folder;
  }

  /** For a folder that the user picked in a dialog: good for this run and, through the record, for later ones. */
  async grantPicked(folder: string): Promise<string> {
    const absolute = resolve(folder);
    const physical = await physicalPath(absolute);
    await this.granted.add(physical);
    this.scope.add(physical);
    return absolute;
  }

  /** For a folder that the page knows from its own records: it must lie in a picked one or in user-data. */
  async registerProjectRoot(folder: string): Promise<string> {
    const absolute = resolve(folder);
    const physical = await knownPlace(absolute);
    const sources = [realPathSync(this.userDataDir), ...this.granted.list()];
    const granted = physical && sources.some((source) => isWithin(source, physical, this.platform));
    if (!granted || this.scope.isClosed(physical)) throw new OutsideScopeError(absolute);
    this.scope.add(physical);
    return absolute;
  }
}
