import type { ExplorerFileSystem } from '../model/codeServices';
import { decodeSource } from '../services/readSourceFile';
import { analyzeSource, emptyAnalysis } from './analyzeSource';
import { sha256 } from './sha256';
import type { CodeGraphFileEntry } from './sourceAnalysis';
import { detectSourceLanguage, isAnalyzableLanguage } from './sourceLanguage';
import type { ProjectFile } from './walkProjectFiles';

const MAX_FILE_BYTES = 131_072;
const MAX_ANALYZED_BYTES = 8_388_608;

interface SeenFile extends Pick<CodeGraphFileEntry, 'path' | 'size' | 'modifiedAtMs' | 'contentHash'> {
  /** null for a file that isn't worth reading, or can't be read. */
  bytes: Uint8Array | null;
  isReadable: boolean;
}

/** Finds out about one file after another, and takes over what is known of those that are as they were. */
export class EntryReader {
  /** Whether there was more than may be analysed at once. */
  truncated = false;
  private analyzedBytes = 0;

  constructor(
    private readonly fs: Pick<ExplorerFileSystem, 'stat' | 'readBytes'>,
    private readonly overlays: ReadonlyMap<string, string>,
    private readonly known: ReadonlyMap<string, CodeGraphFileEntry>,
  ) {}

  async look({ relPath: path, absPath }: ProjectFile): Promise<SeenFile> {
    const overlay = this.overlays.get(path);
    if (overlay !== undefined) {
      const bytes = new TextEncoder().encode(overlay);
      return { path, size: bytes.length, modifiedAtMs: 0, contentHash: await sha256(bytes), bytes, isReadable: true };
    }
    const { isFile, size, modifiedAtMs } = await this.fs
      .stat(absPath)
      .catch(() => ({ isFile: false, size: 0, modifiedAtMs: 0 }));
    const isReadable = isFile && size <= MAX_FILE_BYTES && isAnalyzableLanguage(detectSourceLanguage(path));
    const bytes = isReadable ? await this.fs.readBytes(absPath).catch(() => null) : null;
    const contentHash = bytes && (await sha256(bytes));
    return { path, size, modifiedAtMs: Math.max(0, modifiedAtMs), contentHash, bytes, isReadable };
  }

  toEntry({ bytes, isReadable, ...file }: SeenFile): CodeGraphFileEntry {
    const { path, size, modifiedAtMs, contentHash } = file;
    const known = this.known.get(path);
    const isUntouched = known?.size === size && known.modifiedAtMs === modifiedAtMs;
    const language = detectSourceLanguage(path);
    const isTooLarge = isAnalyzableLanguage(language) && size > MAX_FILE_BYTES;
    if (isTooLarge) this.truncated = true;
    if (!isReadable && isUntouched) return known;
    if (bytes && known?.contentHash === contentHash && known.analysisComplete) {
      return isUntouched ? known : { ...known, ...file };
    }
    if (bytes && !isTooLarge && isAnalyzableLanguage(language)) {
      if (this.analyzedBytes + size <= MAX_ANALYZED_BYTES) {
        this.analyzedBytes += size;
        return { ...file, analysisComplete: true, analysis: analyzeSource(path, decodeSource(bytes).text) };
      }
      this.truncated = true;
    }
    return { ...file, analysisComplete: false, analysis: emptyAnalysis(language) };
  }
}
