import { z } from 'zod';
import type { ScopedFileSystem } from '../../core/ports/scopedFileSystem';
import { readText } from '../../core/readText';
import { yieldRegularly } from '../../core/yieldRegularly';
import { joinStorePath } from '../../projects/model/files/paths';
import { projectPaths } from '../../projects/model/files/projectPaths';
import { replaceFile } from '../../projects/model/files/replaceFile';
import { TaskChains } from '../../projects/model/files/taskChains';
import { localRoot } from '../../projects/model/project';
import type { ProjectRepository } from '../../projects/model/repositories';
import type { CodeWorkspaceScope } from '../model/codeServices';
import { CodeGraphFileEntry, type KnownFiles } from './sourceAnalysis';

const FILE_NAME = 'code-graph-cache.json';

interface CacheFiles {
  current: string;
  /** The former place of the cache; only read. */
  legacy: string | null;
}

/** Keeps what is known of the files of a code folder, beside the layout of its workbench. */
export class CodeGraphCache {
  private readonly known = new Map<string, KnownFiles>();
  /** Writes and removals take turns: no late write brings back what was invalidated. */
  private readonly turns = new TaskChains();

  constructor(
    private readonly fs: ScopedFileSystem,
    private readonly projects: Pick<ProjectRepository, 'getById'>,
  ) {}

  async load(scope: CodeWorkspaceScope): Promise<KnownFiles | null> {
    const key = cacheKey(scope);
    if (!this.known.has(key)) {
      const { current, legacy } = (await this.places(scope)) ?? {};
      const stored = (await this.read(current)) ?? (await this.read(legacy));
      // A build may have found out more since.
      if (stored && !this.known.has(key)) this.known.set(key, stored);
    }
    return this.known.get(key) ?? null;
  }

  save(scope: CodeWorkspaceScope, files: KnownFiles): Promise<void> {
    const key = cacheKey(scope);
    this.known.set(key, files);
    return this.turns.run(key, async () => {
      const isLatest = () => this.known.get(key) === files;
      const places = isLatest() ? await this.places(scope) : null;
      const text = places && (await writeCacheText(files));
      if (places && text && isLatest()) await replaceFile(this.fs, places.current, text);
    });
  }

  /**
   * Without paths, or with none of them, forgets everything. What the disk has of single files is only taken over when
   * they are as they were, so it can stay until the next build.
   */
  async invalidate(scope: CodeWorkspaceScope, paths: readonly string[] = []): Promise<void> {
    const key = cacheKey(scope);
    const known = this.known.get(key);
    if (paths.length > 0) {
      const changed = new Set(paths.map((path) => path.replaceAll('\\', '/')));
      const entries = [...(known?.entries ?? [])].filter(([path]) => !changed.has(path));
      if (known) this.known.set(key, { ...known, entries: new Map(entries) });
      return;
    }
    this.known.delete(key);
    await this.turns.run(key, async () => {
      const places = await this.places(scope);
      if (!places) return;
      // Earlier versions kept a backup.
      for (const path of [places.current, `${places.current}.bak`]) await this.fs.delete(path).catch(() => {});
    });
  }

  private async read(path: string | null | undefined): Promise<KnownFiles | null> {
    try {
      const text = path ? await readText(this.fs, path) : null;
      return text === null ? null : await readCacheText(text);
    } catch {
      return null;
    }
  }

  /** null for a project without a folder. */
  private async places(scope: CodeWorkspaceScope): Promise<CacheFiles | null> {
    const { projectId, pluginType, legacyWorkChannelId: channelId } = scope;
    const project = await this.projects.getById(projectId);
    const root = project && localRoot(project);
    if (!root) return null;
    return {
      current: joinStorePath(projectPaths.plugin(root, pluginType), FILE_NAME),
      legacy: channelId ? joinStorePath(projectPaths.workChannelFolder(root, channelId), FILE_NAME) : null,
    };
  }
}

/** The same for all that share what is known. */
export const cacheKey = ({ projectId, pluginType }: CodeWorkspaceScope): string => `${projectId}:${pluginType}`;

const Head = z.object({
  schemaVersion: z.literal(1),
  rootPath: z.string(),
  entries: z.record(z.string(), z.unknown()),
});
const Entries = z.record(z.string(), CodeGraphFileEntry);

/** One JSON document with a line for each file: thousands of files are then written and read in steps. */
async function writeCacheText({ rootPath, entries }: KnownFiles): Promise<string> {
  const yieldToPage = yieldRegularly();
  const lines: string[] = [];
  for (const [path, entry] of entries) {
    lines.push(`${JSON.stringify(path)}:${JSON.stringify(entry)}`);
    await yieldToPage();
  }
  return `{"schemaVersion":1,"rootPath":${JSON.stringify(rootPath)},"entries":{\n${lines.join(',\n')}\n}}`;
}

/** Also reads documents with other line breaks. Fails when anything in it is wrong. */
async function readCacheText(text: string): Promise<KnownFiles> {
  const [first = '', ...lines] = text.split('\n');
  const hasOneForEach = first.endsWith('"entries":{');
  const head = Head.parse(JSON.parse(hasOneForEach ? `${first}}}` : text));
  const yieldToPage = yieldRegularly();
  const entries = new Map(Object.entries(Entries.parse(head.entries)));
  for (const line of hasOneForEach ? lines.slice(0, -1) : []) {
    for (const [path, entry] of Object.entries(Entries.parse(JSON.parse(`{${line.replace(/,$/, '')}}`)))) {
      entries.set(path, entry);
    }
    await yieldToPage();
  }
  return { rootPath: head.rootPath, entries };
}
