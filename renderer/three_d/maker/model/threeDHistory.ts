// The history of a 3D plugin: what the server knows of it, with the files that the project has.
import type { ScopedFileSystem } from '../../../core/ports/scopedFileSystem';
import { resolveSavedLocally } from '../../../plugins/history/savedLocally';
import { modelOutput, withExtension } from '../../../plugins/threeD/modelFiles';
import type { ThreeDGeneration } from '../../../plugins/threeD/threeDGeneration';
import type { ThreeDHistoryContent, ThreeDHistoryItem } from '../../../plugins/threeD/threeDRecords';
import type { GenerationContext } from '../../../projects/model/generationContext';
import type { MediaHistory, MediaHistoryEntry } from '../../../projects/model/mediaHistory';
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

function indexServerResults(items: readonly ThreeDHistoryItem[]): ServerResults {
  const results = new Map<number, ThreeDServerResult>();
  for (const { id, status, content } of items) {
    if (id <= 0 || (results.get(id)?.status === 'completed' && status !== 'completed')) continue;
    const { result, result_format, thumbnailUrl, preview } = content;
    results.set(id, {
      content,
      status,
      resultUrl: result || null,
      format: result_format || null,
      thumbnailUrl: thumbnailUrl || preview || null,
    });
  }
  return results;
}

const noInputs = (prompt: string) => ({ prompt, referenceCount: 0, dropdowns: {}, curation: {} });
const errorText = (error: ThreeDHistoryContent['error']) => (typeof error === 'string' ? error : error?.message);

/** Newest first. Local entries only lend the paths of their files. */
function serverItemsToEntries(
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
        id: `msg_3d_${id}`,
        origin: 'server',
        status,
        createdAt,
        creditCost: 0,
        error: errorText(error),
        inputs: noInputs(mode || '3D model'),
        outputs: status === 'completed' ? [{ ...output, ...(localPath && { localPath }) }] : [],
      };
    })
    .sort((one, other) => (one.createdAt < other.createdAt ? 1 : one.createdAt > other.createdAt ? -1 : 0));
}

interface ThreeDHistoryServices {
  context: GenerationContext;
  generation: Pick<ThreeDGeneration, 'listHistory'>;
  mediaHistory: Pick<MediaHistory, 'listEntries'>;
  artifacts: Pick<ArtifactRepository, 'listByProjectPlugin'>;
  scopedFs: Pick<ScopedFileSystem, 'exists' | 'listDir'>;
  /** When the screen was opened: whoever opens it sees what is on the server now. */
  since: number;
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

  /**
   * Whether the project has the file under this name already: converted ones are saved as soon as they are there. Where the
   * name was taken, they have got a number.
   */
  async isSaved(url: string, fileName: string): Promise<boolean> {
    const { context, mediaHistory, scopedFs } = this.services;
    const outputs = (await mediaHistory.listEntries(context)).flatMap((entry) => entry.outputs);
    const nameOf = (path = '') =>
      path
        .split(/[\\/]/)
        .at(-1)
        ?.replace(/ \(\d+\)(?=\.[^.]+$)/, '');
    const saved = outputs.find((output) => output.url === url && nameOf(output.localPath) === fileName);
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
    const { generation, context, since } = this.services;
    return generation.listHistory(context, {
      limit: PAGE,
      sortOrder: 'desc',
      since,
      ...(cursor !== null && { cursor }),
    });
  }
}
