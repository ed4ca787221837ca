/*
 * Imitates a file system with a map of file texts and a set of folder paths. Public methods bring
 * paths to one form with normalized before touching either, since the private helpers compare
 * strings exactly. File writes and moves end in put, which numbers the change and records the
 * parent folder. Folders keep no list of their children, so listDir works them out from path
 * prefixes.
 */
import type { FsDirectoryEntry, FsStat } from '../../shared/bridge';
import { assertExplorerEntryName, codeFilePath, pathBaseName } from '../code/model/codePaths';
import type { ExplorerFileSystem } from '../code/model/codeServices';
import { compareText } from '../text';

/**
 * Turns a\b//c/ into a/b/c. The lookbehind wants a character before the last slash, so the root /
 * keeps its own.
 */
const normalized = (path: string): string => path.replace(/[\\/]+/g, '/').replace(/(?<=.)\/$/, '') || '/';
/**
 * The added slash keeps siblings apart: /ab starts with /a but is not below it.
 */
const isAtOrBelow = (path: string, folder: string) => path === folder || path.startsWith(`${folder}/`);

/** A code folder that lives as long as the page. */
export class MemoryExplorerFileSystem implements ExplorerFileSystem {
  /** `modified` counts the changes of all files. */
  private readonly files = new Map<string, { text: string; modified: number }>();
  private readonly folders = new Set(['/']);
  private revision = 0;

  constructor(readonly root: string) {}

  async getRoot(): Promise<string> {
    return this.root;
  }

  async createEntry(path: string, kind: 'file' | 'folder'): Promise<void> {
    const entry = normalized(path);
    assertExplorerEntryName(pathBaseName(entry));
    this.assertFree(entry);
    if (kind === 'folder') this.folders.add(entry);
    else this.put(entry, '');
  }

  async renameEntry(oldPath: string, newPath: string): Promise<void> {
    const [from, to] = [normalized(oldPath), normalized(newPath)];
    assertExplorerEntryName(pathBaseName(to));
    if (!this.has(from)) throw new Error('ENOENT');
    // Must come before assertFree, which would find the entry itself and report a conflict.
    if (from === to) return;
    this.assertFree(to);
    // Walks a copy of the keys, because moveFile adds new ones. Renaming /a to /a/b turns /a/x
    // into /a/b/x, which is again below /a and would be met and moved without end.
    for (const path of [...this.files.keys()]) {
      if (isAtOrBelow(path, from)) this.moveFile(path, to + path.slice(from.length));
    }
    for (const path of [...this.folders]) {
      if (isAtOrBelow(path, from)) this.moveFolder(path, to + path.slice(from.length));
    }
  }

  async readFile(path: string): Promise<string> {
    return this.files.get(normalized(path))?.text ?? '';
  }

  async readBytes(path: string): Promise<Uint8Array<ArrayBuffer>> {
    return new TextEncoder().encode(await this.readFile(path));
  }

  async writeFile(path: string, text: string): Promise<void> {
    this.put(normalized(path), text);
  }

  writeBytes(path: string, bytes: Uint8Array): Promise<void> {
    return this.writeFile(path, `[binary asset — ${bytes.length} bytes]`);
  }

  async listDir(path: string): Promise<FsDirectoryEntry[]> {
    // Ends the prefix in exactly one slash: /a becomes /a/, while the root stays /.
    const prefix = normalized(path).replace(/\/?$/, '/');
    const children = new Map<string, FsDirectoryEntry>();
    const add = (name: string) => {
      const child = prefix + name;
      children.set(name, { path: child, name, kind: this.files.has(child) ? 'file' : 'directory' });
    };
    for (const folder of this.folders) {
      // Takes the first step below the prefix, so /a/b/c makes b a child of /a even if /a/b itself
      // was not recorded. The listed folder gives no name and is left out.
      const [name] = folder.startsWith(prefix) ? folder.slice(prefix.length).split('/') : [];
      if (name) add(name);
    }
    for (const file of this.files.keys()) {
      // The slash stands for "not in here": the next line skips it together with files that lie
      // deeper.
      const name = file.startsWith(prefix) ? file.slice(prefix.length) : '/';
      if (!name.includes('/')) add(name);
    }
    return [...children.values()].sort((a, b) => compareText(a.name, b.name));
  }

  async mkdir(path: string): Promise<void> {
    this.folders.add(normalized(path));
  }

  async rename(oldPath: string, newPath: string): Promise<void> {
    // Both moves are tried; the one that finds nothing under the old path does nothing.
    this.moveFile(normalized(oldPath), normalized(newPath));
    this.moveFolder(normalized(oldPath), normalized(newPath));
  }

  async delete(path: string): Promise<void> {
    this.files.delete(normalized(path));
    this.folders.delete(normalized(path));
  }

  async exists(path: string): Promise<boolean> {
    return this.has(normalized(path));
  }

  /** Knows files only. */
  async stat(path: string): Promise<FsStat> {
    const file = this.files.get(normalized(path));
    if (!file) return { exists: false, isDirectory: false, isFile: false, size: 0, modifiedAtMs: 0 };
    // Counts UTF-8 bytes, not characters: é has a length of 1 but a size of 2.
    const { length: size } = new TextEncoder().encode(file.text);
    return { exists: true, isDirectory: false, isFile: true, size, modifiedAtMs: file.modified };
  }

  statFiles(paths: readonly string[]): Promise<FsStat[]> {
    return Promise.all(paths.map((path) => this.stat(codeFilePath(this.root, path))));
  }

  readFiles(paths: readonly string[]): Promise<(Uint8Array<ArrayBuffer> | null)[]> {
    const files = paths.map((path) => codeFilePath(this.root, path));
    // A missing file gives null here, whereas readFile alone would give an empty text.
    return Promise.all(files.map((file) => (this.files.has(normalized(file)) ? this.readBytes(file) : null)));
  }

  private has(path: string): boolean {
    return this.files.has(path) || this.folders.has(path);
  }

  private assertFree(path: string): void {
    if (this.has(path)) throw new Error('NAME_CONFLICT');
  }

  private put(path: string, text: string): void {
    // Raised before it is stored, so the first change is 1. A move goes through here too and gives
    // the file a new number.
    this.revision += 1;
    this.files.set(path, { text, modified: this.revision });
    const parent = path.slice(0, path.lastIndexOf('/'));
    if (parent !== '') this.folders.add(parent);
  }

  private moveFile(from: string, to: string): void {
    const file = this.files.get(from);
    if (!file) return;
    this.files.delete(from);
    this.put(to, file.text);
  }

  private moveFolder(from: string, to: string): void {
    if (this.folders.delete(from)) this.folders.add(to);
  }
}
