/*
 * Carries out the code explorer's file operations by sending them to the desktop host, for one
 * root folder fixed at construction. Single paths pass through `locate`, which first waits until
 * the root is registered and then places a relative path under it; the batch calls locate the root
 * and send their names along with it. The registration promise is the only shared state, so
 * operations that start together wait for the same request. Texts are read and written through the
 * byte methods, with decoding and encoding at the edge.
 */
import type { FsDirectoryEntry, FsStat } from '../../../shared/bridge';
import { invokeFs } from '../../core/desktopBridge';
import { listDir, writeFileBytes } from '../../core/ports/fileContents';
import { isAbsoluteCodeRoot, separatorOf } from '../model/codePaths';
import type { ExplorerFileSystem } from '../model/codeServices';
import { decodeSource } from './readSourceFile';

/**
 * The code folder on the disk. Texts travel as bytes: on their way as texts they would lose the byte order mark that many
 * source files begin with.
 */
export class DesktopExplorerFileSystem implements ExplorerFileSystem {
  /**
   * Null until the first operation and again after a failed registration; a successful one stays,
   * so later calls pass at once.
   */
  private registration: Promise<unknown> | null = null;

  constructor(private readonly root: string) {}

  async getRoot(): Promise<string> {
    // The located path is dropped: the call is here to wait for the registration and to reject if
    // that fails.
    await this.locate('');
    return this.root;
  }

  async createEntry(path: string, kind: 'file' | 'folder'): Promise<void> {
    await invokeFs('createExplorerEntry', { path: await this.locate(path), kind });
  }

  async renameEntry(oldPath: string, newPath: string): Promise<void> {
    await invokeFs('renameExplorerEntry', { oldPath: await this.locate(oldPath), newPath: await this.locate(newPath) });
  }

  async readFile(path: string): Promise<string> {
    return decodeSource(await this.readBytes(path)).text;
  }

  async readBytes(path: string): Promise<Uint8Array<ArrayBuffer>> {
    const file = await this.locate(path);
    // The batch call wants a folder and names inside it: `/work/app/a.ts` becomes `/work/app/` and
    // `a.ts`.
    const { folder, name } = splitPath(file);
    const [contents] = (await invokeFs('readFiles', { path: folder, names: [name] })).contents;
    // An empty file arrives as an empty array, which is truthy, so it returns here as well and
    // isn't taken for a failure.
    if (contents) return contents;
    // `readFiles` gives no reason for a failure; this call rejects with it.
    const { contentsBase64 } = await invokeFs('readFileBase64', { path: file });
    // `atob` gives one character per byte, with codes from 0 to 255, so each code can be stored as
    // it is.
    const characters = atob(contentsBase64);
    const bytes = new Uint8Array(characters.length);
    for (let index = 0; index < bytes.length; index += 1) bytes[index] = characters.charCodeAt(index);
    return bytes;
  }

  writeFile(path: string, text: string): Promise<void> {
    return this.writeBytes(path, new TextEncoder().encode(text));
  }

  async writeBytes(path: string, bytes: Uint8Array): Promise<void> {
    await writeFileBytes(await this.locate(path), bytes);
  }

  async listDir(path: string): Promise<FsDirectoryEntry[]> {
    return listDir(await this.locate(path));
  }

  async mkdir(path: string): Promise<void> {
    await invokeFs('mkdir', { path: await this.locate(path) });
  }

  async rename(oldPath: string, newPath: string): Promise<void> {
    await invokeFs('rename', { oldPath: await this.locate(oldPath), newPath: await this.locate(newPath) });
  }

  async delete(path: string): Promise<void> {
    await invokeFs('delete', { path: await this.locate(path) });
  }

  async exists(path: string): Promise<boolean> {
    return (await invokeFs('exists', { path: await this.locate(path) })).exists;
  }

  async stat(path: string): Promise<FsStat> {
    return invokeFs('stat', { path: await this.locate(path) });
  }

  async statFiles(paths: readonly string[]): Promise<FsStat[]> {
    return (await invokeFs('statFiles', { path: await this.locate(''), names: [...paths] })).stats;
  }

  async readFiles(paths: readonly string[]): Promise<(Uint8Array<ArrayBuffer> | null)[]> {
    return (await invokeFs('readFiles', { path: await this.locate(''), names: [...paths] })).contents;
  }

  /** The host lets nobody into the folder before it is registered. After a failure the next operation tries again. */
  private async locate(path: string): Promise<string> {
    // `??=` sends the request only when none is stored. The handler resets the field and throws
    // again, so everyone already waiting gets the error.
    this.registration ??= invokeFs('registerProjectRoot', { path: this.root }).catch((error: unknown) => {
      this.registration = null;
      throw error;
    });
    await this.registration;
    return resolveInRoot(this.root, path);
  }
}

function splitPath(path: string) {
  // Either separator counts, whichever comes last, and it stays with the folder. Without one,
  // `place` is -1, the folder is empty and the whole path is the name.
  const place = Math.max(path.lastIndexOf('/'), path.lastIndexOf('\\'));
  return { folder: path.slice(0, place + 1), name: path.slice(place + 1) };
}

function resolveInRoot(root: string, path: string): string {
  if (['', '/', '.'].includes(path)) return root;
  if (isAbsoluteCodeRoot(path) || /^[\\/]/.test(path)) return path;
  // Trailing separators go first, so that the join has exactly one: with `/` as separator,
  // `/work/` and `src/a.ts` give `/work/src/a.ts`.
  return root.replace(/[\\/]+$/, '') + separatorOf(root) + path;
}
