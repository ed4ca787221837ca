// Sums up a code folder for the code agent: its files, what they declare, and how they hang together. What is known of a
// file is kept until its contents change. Everything happens on the page's thread, in steps of a few milliseconds.

import type { FsStat } from '../../../shared/bridge';
import { yieldRegularly } from '../../core/yieldRegularly';
import type { CodeFolder, CodeGraph, ExplorerFileSystem } from '../model/codeServices';
import type { ProjectCodeGraph } from '../model/projectCodeGraph';
import { assembleCodeGraph, emptyCodeGraph } from './assembleCodeGraph';
import { type CodeGraphCache, cacheKey } from './codeGraphCache';
import { EntryReader } from './entryReader';
import { normalizeSourcePath } from './findReferenced';
import { sha256 } from './sha256';
import type { CodeGraphFileEntry } from './sourceAnalysis';
import { walkProjectFiles } from './walkProjectFiles';

/** Unsaved texts by the path of their file. */
type Overlays = ReadonlyMap<string, string>;

type GraphRequest = Parameters<CodeGraph['build']>[0];

interface Run {
  key: string;
  overlays: Overlays;
  graph: Promise<ProjectCodeGraph>;
}

/** What engines write anew whenever they start, whoever works on the project. */
const isWrittenByEngines = (path: string): boolean =>
  /(?:^|\/)project\.godot$|\.(?:import|uid|meta|csproj|sln)$/i.test(path);

export class CodeGraphBuilder implements CodeGraph {
  private readonly runs = new Set<Run>();
  /** The graphs that agents were given, by their versions. */
  private readonly told = new Map<number, { rootPath: string; entries: readonly CodeGraphFileEntry[] }>();

  constructor(
    private readonly fileSystemForRoot: (rootPath: string) => ExplorerFileSystem,
    private readonly cache: CodeGraphCache,
  ) {}

  /** Equal requests share one run. */
  async build({ overlays: unsaved = [], openPaths = [], ...folder }: GraphRequest): Promise<ProjectCodeGraph> {
    const overlays = new Map(unsaved.map(({ path, content }) => [normalizeSourcePath(path), content]));
    const key = [cacheKey(folder), folder.rootPath, ...openPaths].join('\0');
    const isSame = (run: Run) =>
      run.key === key &&
      run.overlays.size === overlays.size &&
      [...overlays].every(([path, text]) => run.overlays.get(path) === text);
    const shared = [...this.runs].find(isSame);
    if (shared) return shared.graph;
    const run = { key, overlays, graph: this.run(folder, overlays, openPaths) };
    this.runs.add(run);
    try {
      return await run.graph;
    } finally {
      this.runs.delete(run);
    }
  }

  async findChanged({
    graphVersion,
    paths,
    overlays = [],
    rootPath,
  }: Parameters<CodeGraph['findChanged']>[0]): Promise<string[]> {
    const graph = this.told.get(graphVersion);
    if (graph && graph.rootPath !== rootPath) return [...paths];
    const isAsked = (path: string) => paths.includes(path) && !isWrittenByEngines(path);
    const told = graph?.entries.filter(({ path }) => isAsked(path)) ?? [];
    if (told.length === 0) return [];
    const fs = this.fileSystemForRoot(rootPath);
    const names = told.map(({ path }) => path);
    const [states, contents] = await Promise.all([fs.statFiles(names), fs.readFiles(names)]);
    const changed: string[] = [];
    for (const [place, entry] of told.entries()) {
      const unsaved = overlays.find(({ path }) => path === entry.path);
      const text = unsaved ? new TextEncoder().encode(unsaved.content) : contents[place];
      if (!(await isAsTold(entry, states[place], text))) changed.push(entry.path);
    }
    return changed;
  }

  invalidate(folder: CodeFolder, paths?: readonly string[]): Promise<void> {
    return this.cache.invalidate(folder, paths);
  }

  private async run(folder: CodeFolder, overlays: Overlays, openPaths: readonly string[]): Promise<ProjectCodeGraph> {
    const { rootPath } = folder;
    const fs = this.fileSystemForRoot(rootPath);
    const walked = await walkProjectFiles(fs, rootPath);
    // With the files that aren't on the disk yet, and those that people look at beyond the limits.
    const paths = new Set([...overlays.keys(), ...openPaths, ...walked.paths]);
    if (paths.size === 0) return emptyCodeGraph(walked.truncated);

    const stored = await this.cache.load(folder).catch(() => null);
    const remembered = stored?.rootPath === rootPath ? stored.entries : new Map<string, CodeGraphFileEntry>();
    const yieldToPage = yieldRegularly();
    const reader = new EntryReader(fs, overlays, remembered, yieldToPage);
    // In order of importance, since a large folder isn't analysed in one go.
    const read = await reader.read([...paths]);
    const entries = read.sort((one, other) => (one.path < other.path ? -1 : 1));
    const isTruncated = walked.truncated || reader.truncated;
    const graph = await assembleCodeGraph(entries, isTruncated, yieldToPage);
    this.told.set(graph.graphVersion, { rootPath, entries });

    const isNews = entries.length !== remembered.size || entries.some((entry) => entry !== remembered.get(entry.path));
    if (overlays.size === 0 && isNews) {
      const found = { rootPath, entries: new Map(entries.map((entry) => [entry.path, entry])) };
      // Nobody waits for the disk, and the next build can do without it.
      this.cache.save(folder, found).catch(() => {});
    }
    return graph;
  }
}

async function isAsTold(
  { contentHash, size, modifiedAtMs }: CodeGraphFileEntry,
  now: FsStat | undefined,
  text: Uint8Array<ArrayBuffer> | null | undefined,
): Promise<boolean> {
  if (contentHash === null) return now?.size === size && now.modifiedAtMs === modifiedAtMs;
  // Another program has locked the file for a moment. If it stays locked, writing fails anyway.
  return text ? (await sha256(text)) === contentHash : now?.exists === true;
}
