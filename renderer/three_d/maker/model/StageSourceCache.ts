import type { ScopedFileSystem } from '../../../core/ports/scopedFileSystem';
import { safeFileName } from '../../../projects/model/files/fileNames';
import type { MediaHistoryOutput } from '../../../projects/model/mediaHistory';
import { offerModel } from '../../viewport/readModels';
import { lastUrlSegment } from './modelRules';

/** A short name for a long address, the same on every computer. */
export function djb2Base36(text: string): string {
  let hash = 5381;
  for (let index = 0; index < text.length; index += 1) hash = (Math.imul(hash, 33) + text.charCodeAt(index)) >>> 0;
  return hash.toString(36);
}

/** The 3D view takes the format from the name behind "#". */
const withHint = (url: string, name?: string) => (name ? `${url}#${encodeURIComponent(name)}` : url);

/** Fetches models once, into a folder of the application, and hands them to the 3D view from there. */
export class StageSourceCache {
  private readonly stageObjectUrls = new Map<string, string>();
  /** Which file each object URL was made from. */
  private readonly files = new Map<string, string>();

  constructor(
    private readonly fs: Pick<
      ScopedFileSystem,
      'vaultCacheDir' | 'exists' | 'downloadToFile' | 'readFileBytes' | 'delete'
    >,
  ) {}

  async resolve({ id, url, name }: MediaHistoryOutput): Promise<string | null> {
    if (!url) return null;
    const key = `${id}:${url}`;
    const known = this.stageObjectUrls.get(key);
    if (known) return withHint(known, name);
    const { src, objectUrl } = await this.materialize(url, name);
    if (objectUrl) this.stageObjectUrls.set(key, objectUrl);
    return src;
  }

  /** The caller revokes `objectUrl`. */
  async materialize(url: string, name?: string): Promise<{ src: string; objectUrl: string | null }> {
    if (!/^https?:/i.test(url)) return { src: url, objectUrl: null };
    const folder = (await this.fs.vaultCacheDir()).replace(/[\\/]+$/, '');
    const fileName = `${djb2Base36(url)}_${safeFileName(name || lastUrlSegment(url) || 'model.glb', 'model')}`;
    const path = `${folder}/models/${fileName}`;
    if (!(await this.fs.exists(path))) await this.fs.downloadToFile(url, path);
    const bytes = await this.fs.readFileBytes(path);
    const objectUrl = URL.createObjectURL(new Blob([bytes]));
    offerModel(objectUrl, bytes);
    this.files.set(objectUrl, path);
    return { src: withHint(objectUrl, name || fileName), objectUrl };
  }

  /** The 3D view can't read this source. Its file may have come too early, or broken: the next time it is fetched anew. */
  async discard(src: string): Promise<void> {
    const [objectUrl = ''] = src.split('#');
    const path = this.files.get(objectUrl);
    if (path) await this.fs.delete(path);
  }

  release(outputId: string): void {
    for (const [key, url] of this.stageObjectUrls) {
      if (!key.startsWith(`${outputId}:`)) continue;
      URL.revokeObjectURL(url);
      this.stageObjectUrls.delete(key);
    }
  }

  dispose(): void {
    for (const url of this.stageObjectUrls.values()) URL.revokeObjectURL(url);
    this.stageObjectUrls.clear();
  }
}
