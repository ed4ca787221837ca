import type { ScopedFileSystem } from '../../../core/ports/scopedFileSystem';
import { safeFileName } from '../../../projects/model/files/fileNames';
import { fileNameOf } from '../../../projects/model/files/paths';
import type { MediaHistoryOutput } from '../../../projects/model/mediaHistory';
import { offerModel } from '../../viewport/readModels';
import { isWholeModel, lastUrlSegment, urlExtension } from './modelRules';

/** What the file of a model is called, and where the project has it. */
export type ModelSource = Partial<Pick<MediaHistoryOutput, 'name' | 'localPath'>>;

/** Hands models to the 3D view: from the project where they lie there, else from a copy of what the server has. */
export class StageSourceCache {
  private readonly stageObjectUrls = new Map<string, { src: string; objectUrl: string }>();
  /** Which file each object URL was made from: one of the project, or a copy. */
  private readonly files = new Map<string, { path: string; isCopy: boolean }>();
  /** Files of the project that the 3D view can't read. */
  private readonly unreadable = new Set<string>();

  constructor(
    private readonly fs: Pick<ScopedFileSystem, 'vaultCacheDir' | 'readFileBytes' | 'downloadToFile' | 'delete'>,
  ) {}

  /** null for a model that can't be had. */
  async resolve(output: MediaHistoryOutput): Promise<string | null> {
    if (!output.url) return null;
    const key = `${output.id}:${output.url}`;
    const known = this.stageObjectUrls.get(key);
    if (known) return known.src;
    try {
      const { src, objectUrl } = await this.materialize(output.url, output);
      if (objectUrl) this.stageObjectUrls.set(key, { src, objectUrl });
      return src;
    } catch (error) {
      console.warn('Could not materialize a Stage model source.', error);
      return null;
    }
  }

  /** The caller revokes `objectUrl`. */
  async materialize(
    url: string,
    { name, localPath }: ModelSource = {},
  ): Promise<{ src: string; objectUrl: string | null }> {
    if (!/^https?:/i.test(url)) return { src: url, objectUrl: null };
    const own = await this.readOwn(name || url, localPath);
    const { path, bytes } = own?.isWhole ? own : await this.readCopy(url, name);
    const objectUrl = URL.createObjectURL(new Blob([bytes]));
    offerModel(objectUrl, bytes);
    this.files.set(objectUrl, { path, isCopy: !own?.isWhole });
    // The 3D view takes the format from the name behind "#".
    return { src: `${objectUrl}#${encodeURIComponent(name || fileNameOf(path))}`, objectUrl };
  }

  /** The 3D view can't read this source. The next time it comes from the server. */
  async discard(src: string): Promise<void> {
    const file = this.files.get(src.replace(/#.*/, ''));
    if (file && !file.isCopy) this.unreadable.add(file.path);
    if (!file?.isCopy) return;
    await this.fs
      .delete(file.path)
      .catch((error: unknown) => console.warn('Could not remove a broken model file.', error));
  }

  release(outputId: string): void {
    for (const [key, { objectUrl }] of this.stageObjectUrls) {
      if (!key.startsWith(`${outputId}:`)) continue;
      URL.revokeObjectURL(objectUrl);
      this.stageObjectUrls.delete(key);
    }
  }

  dispose(): void {
    for (const { objectUrl } of this.stageObjectUrls.values()) URL.revokeObjectURL(objectUrl);
    this.stageObjectUrls.clear();
  }

  /** Fetches each model of the server once. */
  private async readCopy(url: string, name?: string) {
    const folder = (await this.fs.vaultCacheDir()).replace(/[\\/]+$/, '');
    const fileName = safeFileName(name || lastUrlSegment(url) || 'model.glb', 'model');
    const path = `${folder}/models/${djb2Base36(url)}_${fileName}`;
    const known = await this.fs.readFileBytes(path).catch(() => null);
    if (!known) await this.fs.downloadToFile(url, path);
    return { path, bytes: known ?? (await this.fs.readFileBytes(path)) };
  }

  /** null where the project has no such file, or only the model in another format. */
  private async readOwn(name: string, path: string | undefined) {
    if (!path || this.unreadable.has(path) || urlExtension(path) !== urlExtension(name)) return null;
    const bytes = await this.fs.readFileBytes(path).catch(() => null);
    return bytes && { path, bytes, isWhole: isWholeModel(path, bytes) };
  }
}

/** A short name for a long address, the same on every computer. */
function djb2Base36(text: string): string {
  let hash = 5381;
  for (let index = 0; index < text.length; index += 1) hash = (Math.imul(hash, 33) + text.charCodeAt(index)) >>> 0;
  return hash.toString(36);
}
