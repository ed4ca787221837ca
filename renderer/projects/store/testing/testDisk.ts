import type { TextContents } from '../../../core/ports/scopedFileSystem';
import { FaultyFileSystem } from '../../../core/testing/faultyFileSystem';
import { joinStorePath } from '../../model/files/paths';

const USER_DATA = '/mock/userData';

/** For tests: as the host does, it lets nobody near a folder that was neither picked nor registered since the start. */
export class TestDisk extends FaultyFileSystem {
  /** What the folder dialog answers. */
  picked: string | null = null;
  /** Folders on a disk that isn't plugged in. */
  unplugged: string | null = null;
  private scope = [USER_DATA];

  override restart(): void {
    super.restart();
    this.scope = [USER_DATA];
  }

  override async selectDirectory() {
    if (this.picked) this.scope.push(this.picked);
    return this.picked;
  }

  override async registerProjectRoot(path: string) {
    if (this.unplugged && path.startsWith(this.unplugged))
      throw new Error(`Path is outside the allowed scope: ${path}`);
    this.scope.push(path);
    return path;
  }

  /** The texts of the files below the folder, without what only git reads and interrupted writes left, by their path in it. */
  below(folder: string): Record<string, string> {
    const texts = Object.entries(this.texts()).filter(
      ([path]) => path.startsWith(`${folder}/`) && !/\.tmp-|\.gitignore$/.test(path),
    );
    return Object.fromEntries(texts.map(([path, text]) => [path.slice(folder.length + 1), text]));
  }

  json(...parts: [string, ...string[]]): unknown {
    return JSON.parse(this.texts()[joinStorePath(...parts)] ?? 'null');
  }

  override async exists(path: string) {
    return super.exists(this.allowed(path));
  }

  override async readTextFile(path: string) {
    return super.readTextFile(this.allowed(path));
  }

  override async listDir(path: string) {
    return super.listDir(this.allowed(path));
  }

  override async writeTextFile(path: string, contents: TextContents) {
    return super.writeTextFile(this.allowed(path), contents);
  }

  override async mkdir(path: string) {
    return super.mkdir(this.allowed(path));
  }

  override async delete(path: string) {
    return super.delete(this.allowed(path));
  }

  override async rename(oldPath: string, newPath: string) {
    return super.rename(this.allowed(oldPath), this.allowed(newPath));
  }

  private allowed(path: string): string {
    const isPlugged = !this.unplugged || !path.startsWith(this.unplugged);
    if (isPlugged && this.scope.some((folder) => `${path}/`.startsWith(`${folder}/`))) return path;
    throw new Error(`Path is outside the allowed scope: ${path}`);
  }
}
