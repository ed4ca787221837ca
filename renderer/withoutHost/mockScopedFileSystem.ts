import type { FsBase64Contents, FsDirectoryEntry, FsDownloadResult, FsStat } from '../../shared/bridge';
import type { ScopedFileSystem, TextContents } from '../core/ports/scopedFileSystem';

const USER_DATA = '/mock/userData';
const VAULT_CACHE = `${USER_DATA}/vault-cache`;

const trimEnd = (path: string) => path.replace(/[/\\]+$/, '');
const isAtOrBelow = (path: string, root: string) =>
  path === root || path.startsWith(`${root}/`) || path.startsWith(`${root}\\`);

/** Files in memory. Paths are compared as they are written, with either separator. */
export class MockScopedFileSystem implements ScopedFileSystem {
  protected readonly files = new Map<string, Uint8Array<ArrayBuffer>>();
  protected readonly folders = new Set([VAULT_CACHE]);

  async readTextFile(path: string): Promise<string> {
    return new TextDecoder().decode(this.contentsOf(path));
  }

  async writeTextFile(path: string, contents: TextContents): Promise<string> {
    this.files.set(path, new TextEncoder().encode([contents].flat().join('')));
    return path;
  }

  async readFileBase64(path: string): Promise<FsBase64Contents> {
    const characters = Array.from(this.contentsOf(path), (byte) => String.fromCharCode(byte));
    return { contentsBase64: btoa(characters.join('')), mimeHint: 'application/octet-stream' };
  }

  async readFileBytes(path: string): Promise<Uint8Array<ArrayBuffer>> {
    return this.contentsOf(path).slice();
  }

  async writeFileBytes(path: string, bytes: Uint8Array): Promise<string> {
    this.files.set(path, new Uint8Array(bytes));
    return path;
  }

  async copyFile(sourcePath: string, targetPath: string): Promise<string> {
    const contents = this.files.get(sourcePath);
    if (!contents) throw new Error(`Source file not found: ${sourcePath}`);
    if (this.files.has(targetPath)) throw new Error(`Target file exists: ${targetPath}`);
    this.files.set(targetPath, contents);
    return targetPath;
  }

  async downloadToFile(url: string, path: string): Promise<FsDownloadResult> {
    await this.writeTextFile(path, `mock-download:${url}`);
    return { path, bytes: this.contentsOf(path).length };
  }

  async revealInFolder(_path: string): Promise<void> {}

  async mkdir(path: string): Promise<string> {
    const folder = trimEnd(path);
    for (const { index } of folder.matchAll(/[/\\]/g)) {
      const ancestor = folder.slice(0, index);
      if (ancestor !== '' && !/^[a-z]:$/i.test(ancestor)) this.folders.add(ancestor);
    }
    this.folders.add(folder);
    return path;
  }

  async exists(path: string): Promise<boolean> {
    return this.files.has(path) || this.folders.has(path);
  }

  async stat(path: string): Promise<FsStat> {
    const contents = this.files.get(path);
    const isDirectory = !contents && this.folders.has(path);
    const isFile = contents !== undefined;
    return { exists: isFile || isDirectory, isDirectory, isFile, size: contents?.length ?? 0, modifiedAtMs: 0 };
  }

  async listDir(path: string): Promise<FsDirectoryEntry[]> {
    const separator = path.includes('\\') ? '\\' : '/';
    const prefix = trimEnd(path) + separator;
    const entries = new Map<string, FsDirectoryEntry>();
    const add = (below: string, kind: FsDirectoryEntry['kind']) => {
      if (!below.startsWith(prefix)) return;
      const [name = '', ...deeper] = below.slice(prefix.length).split(separator);
      if (name === '' || entries.has(name)) return;
      entries.set(name, { path: prefix + name, name, kind: deeper.length > 0 ? 'directory' : kind });
    };
    for (const file of this.files.keys()) add(file, 'file');
    for (const folder of this.folders) add(folder, 'directory');
    return [...entries.values()];
  }

  async delete(path: string): Promise<void> {
    const root = trimEnd(path);
    for (const file of [...this.files.keys()]) if (isAtOrBelow(file, root)) this.files.delete(file);
    for (const folder of [...this.folders]) if (isAtOrBelow(folder, root)) this.folders.delete(folder);
  }

  async rename(oldPath: string, newPath: string): Promise<string> {
    const [from, to] = [trimEnd(oldPath), trimEnd(newPath)];
    if (from === to) return to;
    for (const [file, contents] of [...this.files]) {
      if (!isAtOrBelow(file, from)) continue;
      this.files.delete(file);
      this.files.set(to + file.slice(from.length), contents);
    }
    for (const folder of [...this.folders]) {
      if (!isAtOrBelow(folder, from)) continue;
      this.folders.delete(folder);
      this.folders.add(to + folder.slice(from.length));
    }
    return to;
  }

  async moveToNew(oldPath: string, newPath: string): Promise<boolean> {
    if (this.files.has(newPath) || this.folders.has(newPath)) return false;
    this.files.set(newPath, this.contentsOf(oldPath));
    this.files.delete(oldPath);
    return true;
  }

  async vaultCacheDir(): Promise<string> {
    return VAULT_CACHE;
  }

  async appDataDir(): Promise<string> {
    return USER_DATA;
  }

  async registerProjectRoot(path: string): Promise<string> {
    return path;
  }

  async selectDirectory(): Promise<string | null> {
    return null;
  }

  async selectExportDirectory(): Promise<string | null> {
    return null;
  }

  private contentsOf(path: string): Uint8Array<ArrayBuffer> {
    const contents = this.files.get(path);
    if (!contents) {
      throw Object.assign(new Error(`MockScopedFileSystem: file not found: ${path}`), { code: 'ENOENT' });
    }
    return contents;
  }
}
