// The history of a 3D plugin: what the server knows of it, with the files that the project has.
import type { ScopedFileSystem } from '../../../core/ports/scopedFileSystem';
import { resolveSavedLocally } from '../../../plugins/history/savedLocally';
import type { ThreeDGeneration, ThreeDOperationResult } from '../../../plugins/threeD/threeDGeneration';
import type { ThreeDHistoryContent, ThreeDHistoryItem } from '../../../plugins/threeD/threeDRecords';
import type { GenerationContext } from '../../../projects/model/generationContext';
import type { MediaHistory, MediaHistoryEntry, MediaHistoryOutput } from '../../../projects/model/mediaHistory';
import type { ArtifactRepository } from '../../../projects/model/repositories';
import { lastUrlSegment, modelsOf } from './modelRules';

const PAGE = 24;

/** One message of the server, by which models are worked on. */
export interface ThreeDServerResult {
  resultUrl: string | null;
  thumbnailUrl: string | null;
  format: string | null;
  content: ThreeDHistoryContent;
  status: ThreeDHistoryItem['status'];
}
export type ServerResults = ReadonlyMap<number, ThreeDServerResult>;

export interface HistoryRefresh {
  entries: MediaHistoryEntry[];
  serverResults: ServerResults;
}

export function indexServerResults(items: readonly ThreeDHistoryItem[]): ServerResults {
  const results = new Map<number, ThreeDServerResult>();
  for (const { id, status, content } of items) {
    if (id <= 0 || (results.get(id)?.status === 'completed' && status !== 'completed')) continue;
    const { result, result_format, thumbnailUrl, preview } = content;
    results.set(id, {
      ...{ content, status, resultUrl: result || null, format: result_format || null },
      thumbnailUrl: thumbnailUrl || preview || null,
    });
  }
  return results;
}

const withExtension = (name: string, format: string) =>
  /\.[a-z0-9]+$/i.test(name) || !format ? name : `${name}.${format}`;

const noInputs = (prompt: string, referenceCount = 0) => ({ prompt, referenceCount, dropdowns: {}, curation: {} });
const errorText = (error: ThreeDHistoryContent['error']) => (typeof error === 'string' ? error : error?.message);

export const modelOutput = (messageId: number, name: string, url: string, idSuffix = ''): MediaHistoryOutput => ({
  ...{ id: `out_3d_${messageId}${idSuffix}`, name, kind: 'model', seed: String(messageId), aspect: '1:1', url },
});

/** Newest first. Local entries only lend the paths of their files. */
export function serverItemsToEntries(
  items: readonly ThreeDHistoryItem[],
  localEntries: readonly MediaHistoryEntry[],
): MediaHistoryEntry[] {
  const known = new Map<number, ThreeDHistoryItem>();
  for (const item of items) {
    if (item.id <= 0 || item.role !== 'assistant') continue;
    const before = known.get(item.id);
    if (!before || (item.status === 'completed' && before.status !== 'completed')) known.set(item.id, item);
  }
  const paths = new Map(localEntries.flatMap(modelsOf).map(({ url, localPath }) => [url, localPath]));
  return [...known.values()]
    .filter(({ status, content }) => status !== 'completed' || content.result)
    .map(({ id, status, createdAt, content }): MediaHistoryEntry => {
      const { result, result_format, mode, error } = content;
      const name = withExtension(lastUrlSegment(result) || `model_${id}`, result_format || 'glb');
      const thumbnailUrl = content.thumbnailUrl || content.preview;
      const localPath = paths.get(result);
      const output = { ...modelOutput(id, name, result), ...(thumbnailUrl && { thumbnailUrl }) };
      return {
        ...{ id: `msg_3d_${id}`, origin: 'server', status, createdAt, creditCost: 0 },
        error: errorText(error),
        inputs: noInputs(mode || '3D model'),
        outputs: status === 'completed' ? [{ ...output, ...(localPath && { localPath }) }] : [],
      };
    })
    .sort((one, other) => (one.createdAt < other.createdAt ? 1 : one.createdAt > other.createdAt ? -1 : 0));
}

/** "not saved": the project was to keep the file too, and its disk refused. */
export type RecordedResult = 'recorded' | 'not saved' | 'no file';

interface ThreeDHistoryServices {
  context: GenerationContext;
  generation: Pick<ThreeDGeneration, 'listHistory'>;
  mediaHistory: Pick<MediaHistory, 'listEntries' | 'archiveEntry' | 'appendOutput'>;
  artifacts: Pick<ArtifactRepository, 'listByProjectPlugin'>;
  scopedFs: Pick<ScopedFileSystem, 'exists' | 'listDir'>;
  /** Written into new entries. */
  creditCost: number;
}

type Load = <T>(kind: 'local' | 'server', read: () => Promise<T>, fallback: T) => Promise<T>;

export class ThreeDHistoryRepository {
  constructor(private readonly services: ThreeDHistoryServices) {}

  /** Everything. Fails when the server can't be asked. */
  async refresh(load: Load = (_, read) => read()): Promise<HistoryRefresh> {
    const { context, mediaHistory, artifacts, scopedFs } = this.services;
    const [local, items] = await Promise.all([
      load('local', () => mediaHistory.listEntries(context), []).catch((): MediaHistoryEntry[] => []),
      load('server', () => this.listAllServerHistory(), []),
    ]);
    const saved = await artifacts.listByProjectPlugin(context.projectId, context.pluginType).catch(() => []);
    const entries = await resolveSavedLocally(serverItemsToEntries(items, local), local, saved, scopedFs);
    return { entries, serverResults: indexServerResults(items) };
  }

  /** The newest messages only; none when the server can't be asked. */
  async refreshServer(): Promise<ServerResults> {
    try {
      return indexServerResults((await this.page(null)).items);
    } catch (error) {
      console.warn('Could not load the server 3D history.', error);
      return new Map();
    }
  }

  /** Stands in the history until the server lists it. */
  preview({ resultUrl, workChannelMessageId }: ThreeDOperationResult, prompt: string): MediaHistoryEntry | null {
    if (!resultUrl) return null;
    const id = workChannelMessageId ?? Date.now();
    return this.entry(id, lastUrlSegment(resultUrl) || `model_${id}.glb`, resultUrl, noInputs(prompt));
  }

  /** Records a result in the project, whose settings say whether its file is saved. */
  async archive(
    { resultUrl, workChannelMessageId }: ThreeDOperationResult,
    prompt: string,
    referenceCount: number,
    server: ThreeDServerResult | null,
  ): Promise<RecordedResult> {
    const url = resultUrl || server?.resultUrl;
    if (!url) return 'no file';
    const id = workChannelMessageId ?? Date.now();
    const name = withExtension(lastUrlSegment(url) || `model_${id}`, server?.format ?? '');
    const entry = this.entry(id, name, url, noInputs(prompt, referenceCount), server?.thumbnailUrl);
    const { outputs } = await this.services.mediaHistory.archiveEntry(this.services.context, entry);
    return outputs.some(({ saveError }) => saveError) ? 'not saved' : 'recorded';
  }

  appendOutput(entryId: string, output: MediaHistoryOutput): Promise<MediaHistoryOutput> {
    return this.services.mediaHistory.appendOutput(this.services.context, entryId, output);
  }

  /** Whether the project has the file under this name already: converted ones can be saved as soon as they are there. */
  async isSaved(url: string, fileName: string): Promise<boolean> {
    const { context, mediaHistory, scopedFs } = this.services;
    const outputs = (await mediaHistory.listEntries(context)).flatMap((entry) => entry.outputs);
    const saved = outputs.find((output) => output.url === url && output.localPath?.split(/[\\/]/).at(-1) === fileName);
    return saved?.localPath ? scopedFs.exists(saved.localPath) : false;
  }

  async listAllServerHistory(): Promise<ThreeDHistoryItem[]> {
    const all: ThreeDHistoryItem[] = [];
    const seen = new Set<number | null>();
    let cursor: number | null = null;
    while (!seen.has(cursor)) {
      seen.add(cursor);
      const { items, hasNext, nextCursor } = await this.page(cursor);
      all.push(...items);
      if (items.length === 0 || !hasNext || nextCursor === null) break;
      cursor = nextCursor;
    }
    return all;
  }

  private page(cursor: number | null) {
    const { generation, context } = this.services;
    return generation.listHistory(context, { limit: PAGE, sortOrder: 'desc', ...(cursor !== null && { cursor }) });
  }

  private entry(
    id: number,
    name: string,
    url: string,
    inputs: MediaHistoryEntry['inputs'],
    thumbnailUrl?: string | null,
  ): MediaHistoryEntry {
    return {
      ...{ id: `msg_3d_${id}`, origin: 'server', createdAt: new Date().toISOString(), inputs },
      creditCost: this.services.creditCost,
      outputs: [{ ...modelOutput(id, name, url), ...(thumbnailUrl && { thumbnailUrl }) }],
    };
  }
}
