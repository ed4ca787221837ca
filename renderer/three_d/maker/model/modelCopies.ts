import type { ScopedFileSystem } from '../../../core/ports/scopedFileSystem';
import { safeFileName } from '../../../projects/model/files/fileNames';
import { lastUrlSegment } from './modelRules';

const MOST_BYTES = 1024 ** 3;

/** A short name for a long address, the same on every computer. */
function djb2Base36(text: string): string {
  let hash = 5381;
  for (let index = 0; index < text.length; index += 1) hash = (Math.imul(hash, 33) + text.charCodeAt(index)) >>> 0;
  return hash.toString(36);
}

type Files = Pick<
  ScopedFileSystem,
  'vaultCacheDir' | 'readFileBytes' | 'downloadToFile' | 'listDir' | 'stat' | 'delete'
>;

/** A cache of the server's models, in a folder of the application. */
export class ModelCopies {
  /** The size of each file, the least recently used first. */
  private sizes: Promise<Map<string, number>> | null = null;

  constructor(
    private readonly fs: Files,
    private readonly mostBytes = MOST_BYTES,
  ) {}

  async read(url: string, name?: string): Promise<{ path: string; bytes: Uint8Array<ArrayBuffer> }> {
    const fileName = `${djb2Base36(url)}_${safeFileName(name || lastUrlSegment(url) || 'model.glb', 'model')}`;
    const path = `${await this.folder()}/${fileName}`;
    let bytes = await this.fs.readFileBytes(path).catch(() => null);
    if (!bytes) {
      await this.fs.downloadToFile(url, path);
      bytes = await this.fs.readFileBytes(path);
    }
    void this.makeRoom({ fileName, size: bytes.length });
    return { path, bytes };
  }

  /** Removes the oldest files beyond the limit, but never the newest. */
  async makeRoom(newest?: { fileName: string; size: number }): Promise<void> {
    try {
      const folder = await this.folder();
      this.sizes ??= this.measure(folder);
      const sizes = await this.sizes;
      if (newest) {
        sizes.delete(newest.fileName);
        sizes.set(newest.fileName, newest.size);
      }
      let total = [...sizes.values()].reduce((sum, size) => sum + size, 0);
      for (const [fileName, size] of sizes) {
        if (total <= this.mostBytes || sizes.size === 1) return;
        sizes.delete(fileName);
        total -= size;
        await this.fs.delete(`${folder}/${fileName}`);
      }
    } catch (error) {
      console.warn('Could not make room among the copied models.', error);
    }
  }

  private async folder(): Promise<string> {
    return `${(await this.fs.vaultCacheDir()).replace(/[\\/]+$/, '')}/models`;
  }

  private async measure(folder: string): Promise<Map<string, number>> {
    const entries = await this.fs.listDir(folder);
    const files = await Promise.all(entries.map(async ({ name, path }) => ({ name, ...(await this.fs.stat(path)) })));
    return new Map(
      files.sort((one, other) => one.modifiedAtMs - other.modifiedAtMs).map(({ name, size }) => [name, size]),
    );
  }
}
