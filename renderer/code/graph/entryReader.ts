import type { ExplorerFileSystem } from '../model/codeServices';
import { decodeSource } from '../services/readSourceFile';
import { analyzeSource, emptyAnalysis } from './analyzeSource';
import { sha256 } from './sha256';
import type { CodeGraphFileEntry } from './sourceAnalysis';
import { detectSourceLanguage, isAnalyzableLanguage } from './sourceLanguage';

const MAX_FILE_BYTES = 131_072;
const MAX_ANALYZED_BYTES = 8_388_608;
const FILES_AT_ONCE = 64;

type FileState = Pick<CodeGraphFileEntry, 'path' | 'size' | 'modifiedAtMs'>;
type Contents = Uint8Array<ArrayBuffer> | null;

/** Finds out about files, and takes over what is known of those that are as they were. */
export class EntryReader {
  /** Whether there was more than may be analysed at once. */
  truncated = false;
  private analyzedBytes = 0;

  constructor(
    private readonly fs: Pick<ExplorerFileSystem, 'statFiles' | 'readFiles'>,
    /** Unsaved texts by the path of their file. */
    private readonly overlays: ReadonlyMap<string, string>,
    private readonly known: ReadonlyMap<string, CodeGraphFileEntry>,
    private readonly yieldToPage: () => Promise<void>,
  ) {}

  /** In the order of the paths. */
  async read(paths: readonly string[]): Promise<CodeGraphFileEntry[]> {
    const entries: CodeGraphFileEntry[] = [];
    for (let next = 0; next < paths.length; next += FILES_AT_ONCE) {
      for (const [state, contents] of await this.look(paths.slice(next, next + FILES_AT_ONCE))) {
        entries.push(await this.toEntry(state, contents));
        await this.yieldToPage();
      }
    }
    return entries;
  }

  private async look(paths: readonly string[]): Promise<[FileState, Contents][]> {
    const onDisk = paths.filter((path) => !this.overlays.has(path));
    const stats = await this.fs.statFiles(onDisk).catch(() => []);
    const states = new Map<string, FileState>(
      onDisk.map((path, place) => {
        const { size = 0, modifiedAtMs = 0 } = stats[place] ?? {};
        return [path, { path, size, modifiedAtMs: Math.max(0, modifiedAtMs) }];
      }),
    );
    const unread = [...states.values()].filter((state) => this.isToBeRead(state)).map(({ path }) => path);
    const read = unread.length > 0 ? await this.fs.readFiles(unread).catch(() => []) : [];
    const contents = new Map(unread.map((path, place) => [path, read[place] ?? null]));
    return paths.map((path) => {
      const state = states.get(path);
      if (state) return [state, contents.get(path) ?? null];
      const overlay = new TextEncoder().encode(this.overlays.get(path));
      return [{ path, size: overlay.length, modifiedAtMs: 0 }, overlay];
    });
  }

  private isToBeRead(state: FileState): boolean {
    const isSource = isAnalyzableLanguage(detectSourceLanguage(state.path)) && state.size <= MAX_FILE_BYTES;
    return isSource && !(this.isUntouched(state) && this.known.get(state.path)?.analysisComplete);
  }

  private isUntouched({ path, size, modifiedAtMs }: FileState): boolean {
    const known = this.known.get(path);
    return known?.size === size && known.modifiedAtMs === modifiedAtMs;
  }

  private async toEntry(state: FileState, contents: Contents): Promise<CodeGraphFileEntry> {
    const { path, size } = state;
    const known = this.known.get(path);
    const language = detectSourceLanguage(path);
    const isSource = isAnalyzableLanguage(language);
    if (isSource && size > MAX_FILE_BYTES) this.truncated = true;
    if (!contents && known && this.isUntouched(state) && !this.isToBeRead(state)) return known;

    const contentHash = contents && (await sha256(contents));
    if (contents && known?.contentHash === contentHash && known.analysisComplete) return { ...known, ...state };
    if (contents && isSource && size <= MAX_FILE_BYTES) {
      if (this.analyzedBytes + size <= MAX_ANALYZED_BYTES) {
        this.analyzedBytes += size;
        const analysis = analyzeSource(path, decodeSource(contents).text);
        return { ...state, contentHash, analysisComplete: true, analysis };
      }
      this.truncated = true;
    }
    return { ...state, contentHash, analysisComplete: false, analysis: emptyAnalysis(language) };
  }
}
