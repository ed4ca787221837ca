// The history of a 3D plugin: what the server knows of it, with the files that the project has.
import type { AppServices } from '../../../core/services';
import { isLocalOnlyEntry } from '../../../plugins/history/historyEntries';
import type { HistoryReading } from '../../../plugins/history/historyReading';
import { newestFirst } from '../../../plugins/history/mergeHistory';
import { resolveSavedLocally } from '../../../plugins/history/savedLocally';
import { modelEntryId, modelOutput, withExtension } from '../../../plugins/threeD/modelFiles';
import type { ThreeDHistoryContent, ThreeDHistoryItem } from '../../../plugins/threeD/threeDRecords';
import type { GenerationContext } from '../../../projects/model/generationContext';
import type { MediaHistoryEntry } from '../../../projects/model/mediaHistory';
import { joinConversions } from './joinConversions';
import { lastUrlSegment, modelsOf } from './modelRules';

const PAGE = 24;

/** What the server tells of its models, by the message of each. */
export type ModelContents = ReadonlyMap<number, ThreeDHistoryContent>;

export interface KnownModels {
  /** The newest first. */
  entries: readonly MediaHistoryEntry[];
  contents: ModelContents;
}

/** Of what is said under one number a model tells the most, and a completed text without one nothing. */
function weightOf({ status, content }: ThreeDHistoryItem): number {
  if (status === 'completed') return content.result ? 3 : 0;
  return status === 'pending' ? 1 : 2;
}

/** One for each message, of which several pages, or several texts, may tell. */
function latestItems(items: readonly ThreeDHistoryItem[]): ThreeDHistoryItem[] {
  const known = new Map<number, ThreeDHistoryItem>();
  for (const item of items) {
    const before = known.get(item.id);
    if (item.id > 0 && (!before || weightOf(item) > weightOf(before))) known.set(item.id, item);
  }
  return [...known.values()];
}

const noInputs = (prompt: string) => ({ prompt, referenceCount: 0, dropdowns: {}, curation: {} });
const errorText = (error: ThreeDHistoryContent['error']) => (typeof error === 'string' ? error : error?.message);

/** Local entries only lend the paths of their files. */
function toEntry(
  { id, status, createdAt, content }: ThreeDHistoryItem,
  paths: ReadonlyMap<string, string | undefined>,
) {
  const { result, result_format, mode, error } = content;
  const name = withExtension(lastUrlSegment(result) || `model_${id}`, result_format || 'glb');
  const thumbnailUrl = content.thumbnailUrl || content.preview;
  const localPath = paths.get(result);
  const output = { ...modelOutput(id, name, result), ...(thumbnailUrl && { thumbnailUrl }) };
  const entry: MediaHistoryEntry = {
    id: modelEntryId(id),
    origin: 'server',
    status,
    createdAt,
    creditCost: 0,
    error: errorText(error),
    inputs: noInputs(mode || '3D model'),
    outputs: status === 'completed' ? [{ ...output, ...(localPath && { localPath }) }] : [],
  };
  return entry;
}

/** Where no server can be asked, the project's own history is all there is. */
function joinHistory(given: readonly ThreeDHistoryItem[] | null, local: readonly MediaHistoryEntry[]): KnownModels {
  if (!given) return { entries: local.toSorted(newestFirst), contents: new Map() };
  const items = joinConversions(latestItems(given), local);
  const paths = new Map(local.flatMap(modelsOf).map(({ url, localPath }) => [url, localPath]));
  const entries = items
    .filter(({ role, status, content }) => role === 'assistant' && (status !== 'completed' || content.result))
    .map((item) => toEntry(item, paths));
  const listed = new Set(entries.map(({ id }) => id));
  const own = local.filter((entry) => isLocalOnlyEntry(entry) && !listed.has(entry.id));
  return {
    entries: [...entries, ...own].sort(newestFirst),
    contents: new Map(items.map(({ id, content }) => [id, content])),
  };
}

export type HistoryServices = Pick<AppServices, 'threeDGeneration' | 'mediaHistory' | 'artifacts' | 'scopedFs'>;
/** How one of the two sources is read. */
export type LoadHistory = <T>(kind: 'local' | 'server', read: () => Promise<T>, fallback: T) => Promise<T>;

/** Everything. `failure` says why a part of it is missing. */
export async function readThreeDHistory(
  services: HistoryServices,
  context: GenerationContext,
  reading: Pick<HistoryReading, 'since' | 'isDoubted'>,
  load: LoadHistory = (_, read) => read(),
): Promise<KnownModels & { failure: unknown }> {
  const { threeDGeneration, mediaHistory, artifacts, scopedFs } = services;
  const [localRead, serverRead] = await Promise.allSettled([
    load('local', () => mediaHistory.listEntries(context), []),
    load('server', () => listServerHistory(threeDGeneration, context, reading), null),
  ]);
  const local = localRead.status === 'fulfilled' ? localRead.value : [];
  const server = serverRead.status === 'fulfilled' ? serverRead.value : null;
  const saved = await artifacts.listByProjectPlugin(context.projectId, context.pluginType).catch(() => []);
  const { entries, contents } = joinHistory(server, local);
  return {
    entries: await resolveSavedLocally(entries, local, saved, scopedFs),
    contents,
    failure: failureOf(serverRead) ?? (server ? null : failureOf(localRead)),
  };
}

const failureOf = (read: PromiseSettledResult<unknown>): unknown => (read.status === 'rejected' ? read.reason : null);

async function listServerHistory(
  generation: AppServices['threeDGeneration'],
  context: GenerationContext,
  reading: Pick<HistoryReading, 'since' | 'isDoubted'>,
): Promise<ThreeDHistoryItem[] | null> {
  const all: ThreeDHistoryItem[] = [];
  const seen = new Set<number | null>();
  let cursor: number | null = null;
  while (!seen.has(cursor)) {
    seen.add(cursor);
    const page = await generation.listHistory(context, { ...reading, limit: PAGE, sortOrder: 'desc', cursor });
    if (!page) return null;
    all.push(...page.items);
    if (page.items.length === 0 || !page.hasNext || page.nextCursor === null) break;
    cursor = page.nextCursor;
  }
  return all;
}
