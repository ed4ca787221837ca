// Sums up a code folder for the code agent: its files, what they declare, and how they hang together. What is known of a
// file is kept until its contents change. Everything happens on the page's thread, in steps of a few milliseconds.

import { yieldRegularly } from '../../core/yieldRegularly';
import { codeFilePath } from '../model/codePaths';
import type { CodeFolder, CodeGraph, ExplorerFileSystem, SourceOverlay } from '../model/codeServices';
import type { ProjectCodeGraph } from '../model/projectCodeGraph';
import { assembleCodeGraph, emptyCodeGraph } from './assembleCodeGraph';
import { type CodeGraphCache, cacheKey } from './codeGraphCache';
import { EntryReader } from './entryReader';
import { normalizeSourcePath } from './findReferenced';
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

export class CodeGraphBuilder implements CodeGraph {
  private readonly runs = new Set<Run>();
  /** The files whose unsaved texts a version tells of. */
  private readonly overlaidPaths = new Map<number, string[]>();

  constructor(
    private readonly fileSystemForRoot: (rootPath: string) => ExplorerFileSystem,
    private readonly cache: CodeGraphCache,
  ) {}

  build({ overlays = [], openPaths = [], ...folder }: GraphRequest): Promise<ProjectCodeGraph> {
    const unsaved = new Map(overlays.map(({ path, content }) => [normalizeSourcePath(path), content]));
    return this.shareRun(folder, unsaved, openPaths);
  }

  async isCurrent({
    graphVersion,
    overlays = [],
    ...folder
  }: CodeFolder & { graphVersion: number; overlays?: readonly SourceOverlay[] }): Promise<boolean> {
    if (graphVersion === 0) return true;
    const fs = this.fileSystemForRoot(folder.rootPath);
    const unsaved = new Map(overlays.map(({ path, content }) => [normalizeSourcePath(path), content]));
    const current = new Map<string, string>();
    for (const path of this.overlaidPaths.get(graphVersion) ?? []) {
      const text = unsaved.get(path) ?? (await fs.readFile(codeFilePath(folder.rootPath, path)).catch(() => null));
      if (text !== null) current.set(path, text);
    }
    const now = (await this.shareRun(folder, current)).graphVersion;
    return now === 0 || now === graphVersion;
  }

  invalidate(folder: CodeFolder, paths?: readonly string[]): Promise<void> {
    return this.cache.invalidate(folder, paths);
  }

  private async shareRun(
    folder: CodeFolder,
    overlays: Overlays,
    openPaths: readonly string[] = [],
  ): Promise<ProjectCodeGraph> {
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
      const graph = await run.graph;
      if (overlays.size > 0) this.overlaidPaths.set(graph.graphVersion, [...overlays.keys()]);
      return graph;
    } finally {
      this.runs.delete(run);
    }
  }

  private async run(folder: CodeFolder, overlays: Overlays, openPaths: readonly string[]): Promise<ProjectCodeGraph> {
    const { rootPath } = folder;
    const fs = this.fileSystemForRoot(rootPath);
    const walked = await walkProjectFiles(fs, rootPath);
    // With the files that aren't on the disk yet, and those that people look at beyond the limits.
    const known = new Set([...walked.paths, ...overlays.keys()]);
    const added = new Set(openPaths.filter((path) => !known.has(path)));
    const paths = [...known, ...added].sort();
    if (paths.length === 0) return emptyCodeGraph(walked.truncated);

    const stored = await this.cache.load(folder).catch(() => null);
    const remembered = stored?.rootPath === rootPath ? stored.entries : new Map<string, CodeGraphFileEntry>();
    const yieldToPage = yieldRegularly();
    const reader = new EntryReader(fs, overlays, remembered, yieldToPage);
    const entries = await reader.read(paths);
    const isTruncated = walked.truncated || reader.truncated;
    const graph = await assembleCodeGraph(entries, { isTruncated, added }, yieldToPage);

    const isNews = entries.length !== remembered.size || entries.some((entry) => entry !== remembered.get(entry.path));
    if (overlays.size === 0 && isNews) {
      const found = { rootPath, entries: new Map(entries.map((entry) => [entry.path, entry])) };
      // Nobody waits for the disk, and the next build can do without it.
      this.cache.save(folder, found).catch(() => {});
    }
    return graph;
  }
}
