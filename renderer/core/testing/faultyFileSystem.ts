import type { FsDownloadResult } from '../../../shared/bridge';
import { MockScopedFileSystem } from '../../withoutHost/mockScopedFileSystem';
import type { TextContents } from '../ports/scopedFileSystem';

const failure = (code: string, text: string) => Object.assign(new Error(`${code}: ${text}`), { code });

interface Fault {
  /** How many more changes succeed. */
  after: number;
  /** `stop`: this change and all later ones fail, as if the application had ended. */
  kind: 'fail' | 'stop';
  torn: boolean;
}

/**
 * Files in memory that behave as strictly as the host's, and can break. What counts as an operation is a change: a
 * write, a copy, a download, a new folder, a rename or a removal.
 *
 * An operation that may lose nothing is run once for every place where it can be cut off:
 *
 *   for (let changes = 0, finished = false; !finished; changes += 1) {
 *     const disk = new FaultyFileSystem();
 *     await prepare(disk);
 *     disk.stopAfter(changes);
 *     await operation(disk).catch(() => {});
 *     finished = !disk.hasStopped;
 *     disk.restart();
 *     // Build new services on the same disk, let them recover, and compare `disk.texts()`.
 *   }
 */
export class FaultyFileSystem extends MockScopedFileSystem {
  /** Every change that was made, as "writeTextFile /a/b.json". */
  readonly changes: string[] = [];
  hasStopped = false;
  private fault: Fault | null = null;

  /** The change after the next `count` ones fails; those after it succeed again. */
  failAfter(count: number): void {
    this.fault = { after: count, kind: 'fail', torn: false };
  }

  /** With `torn`, a write that is cut off leaves half of its contents behind. */
  stopAfter(count: number, { torn = false } = {}): void {
    this.fault = { after: count, kind: 'stop', torn };
  }

  /** The disk works again and holds what it held. */
  restart(): void {
    this.fault = null;
    this.hasStopped = false;
  }

  /** The text of every file by its path. */
  texts(): Record<string, string> {
    const decoder = new TextDecoder();
    return Object.fromEntries([...this.files].map(([path, contents]) => [path, decoder.decode(contents)]));
  }

  override writeTextFile(path: string, contents: TextContents): Promise<string> {
    return this.writeFile('writeTextFile', path, new TextEncoder().encode([contents].flat().join('')));
  }

  override writeFileBytes(path: string, bytes: Uint8Array): Promise<string> {
    return this.writeFile('writeFileBytes', path, bytes);
  }

  override async copyFile(sourcePath: string, targetPath: string): Promise<string> {
    this.change(`copyFile ${sourcePath} ${targetPath}`);
    await this.createParent(targetPath);
    return super.copyFile(sourcePath, targetPath);
  }

  override async downloadToFile(url: string, path: string): Promise<FsDownloadResult> {
    const contents = `mock-download:${url}`;
    await this.writeFile('downloadToFile', path, new TextEncoder().encode(contents));
    return { path, bytes: contents.length };
  }

  override async mkdir(path: string): Promise<string> {
    this.change(`mkdir ${path}`);
    return super.mkdir(path);
  }

  override async delete(path: string): Promise<void> {
    this.change(`delete ${path}`);
    return super.delete(path);
  }

  override async rename(oldPath: string, newPath: string): Promise<string> {
    this.change(`rename ${oldPath} ${newPath}`);
    if (!(await this.exists(oldPath))) throw failure('ENOENT', `no such file or directory, rename '${oldPath}'`);
    if (this.folders.has(newPath) && (await this.listDir(newPath)).length > 0) {
      throw failure('ENOTEMPTY', `directory not empty, rename '${oldPath}' -> '${newPath}'`);
    }
    await this.createParent(newPath);
    return super.rename(oldPath, newPath);
  }

  override async moveToNew(oldPath: string, newPath: string): Promise<boolean> {
    this.change(`moveToNew ${oldPath} ${newPath}`);
    return super.moveToNew(oldPath, newPath);
  }

  private async writeFile(operation: string, path: string, contents: Uint8Array): Promise<string> {
    this.change(`${operation} ${path}`, () => super.writeFileBytes(path, contents.slice(0, contents.length / 2)));
    await this.createParent(path);
    return super.writeFileBytes(path, contents);
  }

  private async createParent(path: string): Promise<void> {
    const parent = path.replace(/[/\\][^/\\]*$/, '');
    if (parent !== '') await super.mkdir(parent);
  }

  private change(description: string, tear?: () => unknown): void {
    if (this.hasStopped) throw new Error(`The disk has stopped: ${description}`);
    if (this.fault?.after === 0) {
      const { kind, torn } = this.fault;
      this.fault = null;
      this.hasStopped = kind === 'stop';
      if (torn) tear?.();
      throw new Error(`The disk failed: ${description}`);
    }
    if (this.fault) this.fault.after -= 1;
    this.changes.push(description);
  }
}
