// How the service's histories and the project's own become one list in which everything stands once.
import type { MediaHistoryEntry } from '../../projects/model/mediaHistory';
import type { ProjectPluginContext } from '../workspaces/projectPluginContext';
import { type CategoryHistoryItem, categoryHistoryKey, isLocalOnlyEntry, sameHistoryOutput } from './historyEntries';

/** A result from the project's history on the server. */
export interface ServerHistoryItem {
  /** null for a plugin that isn't known here. */
  pluginType: string | null;
  pluginTitle?: string;
  entry: MediaHistoryEntry;
}

export const newestFirst = (a: Pick<MediaHistoryEntry, 'createdAt'>, b: Pick<MediaHistoryEntry, 'createdAt'>) =>
  Number(a.createdAt < b.createdAt) - Number(a.createdAt > b.createdAt);

interface LocalIndex {
  byId: ReadonlyMap<string, MediaHistoryEntry>;
  /** Those with an output of the address, in their order. */
  byUrl: ReadonlyMap<string, readonly MediaHistoryEntry[]>;
}

const indexes = new WeakMap<readonly MediaHistoryEntry[], LocalIndex>();

/** Built once for each list: it is asked for whenever something is shown. */
export function indexEntries(entries: readonly MediaHistoryEntry[]): LocalIndex {
  const known = indexes.get(entries);
  if (known) return known;
  const byId = new Map<string, MediaHistoryEntry>();
  const byUrl = new Map<string, MediaHistoryEntry[]>();
  for (const entry of entries) {
    if (!byId.has(entry.id)) byId.set(entry.id, entry);
    for (const { url } of entry.outputs) {
      const same = url && byUrl.get(url);
      if (same) same.push(entry);
      else if (url) byUrl.set(url, [entry]);
    }
  }
  indexes.set(entries, { byId, byUrl });
  return { byId, byUrl };
}

/**
 * The server's entries with what the project knows of their files, and the entries that only the project has. Others are
 * no longer on the server, and aren't shown. Where no server can be asked, the project's own history is all there is.
 */
export function mergeHistoryEntries(
  server: readonly MediaHistoryEntry[] | null | undefined,
  local: readonly MediaHistoryEntry[],
): MediaHistoryEntry[] {
  if (!server) return local.toSorted(newestFirst);
  const { byId, byUrl } = indexEntries(local);
  const merged = server.map((entry): MediaHistoryEntry => {
    const sameUrl = entry.outputs.find(({ url }) => url && byUrl.has(url))?.url;
    const twin = byId.get(entry.id) ?? (sameUrl ? byUrl.get(sameUrl)?.[0] : undefined);
    return { ...(twin ? withLocalFiles(entry, twin) : entry), origin: 'server' };
  });
  const serverIds = new Set(merged.map(({ id }) => id));
  const localOnly = local.filter((entry) => isLocalOnlyEntry(entry) && !serverIds.has(entry.id));
  return [...merged, ...localOnly].sort(newestFirst);
}

function withLocalFiles(entry: MediaHistoryEntry, twin: MediaHistoryEntry): MediaHistoryEntry {
  const outputs = entry.outputs.map((output) => {
    const saved = twin.outputs.find((other) => sameHistoryOutput(output, other, twin.id === entry.id));
    if (!saved) return output;
    const { name, localPath, saveError } = saved;
    // The file's own name: the service names the output after another time.
    return { ...output, ...(localPath && { name }), localPath, saveError };
  });
  const files = twin.inputs.references ?? [];
  const references = entry.inputs.references?.map((reference, index) => {
    const { localPath, savedPath = localPath } = files[index] ?? reference;
    return savedPath === reference.localPath ? reference : { ...reference, savedPath };
  });
  return { ...entry, outputs, ...(references && { inputs: { ...entry.inputs, references } }) };
}

/** The plugins' own histories with the pages of the project's. */
export function mergeCategoryHistory(
  items: readonly CategoryHistoryItem[],
  serverItems: readonly ServerHistoryItem[],
  channel: ProjectPluginContext,
  deletedIds: ReadonlySet<string> = new Set(),
): CategoryHistoryItem[] {
  const merged = new Map<string, CategoryHistoryItem>();
  /** Another history may have the same result under another number. */
  const keysByUrl = new Map<string, string>();
  const keyOf = (pluginType: string, { id, outputs }: MediaHistoryEntry) =>
    outputs.flatMap(({ url }) => keysByUrl.get(url ?? '') ?? [])[0] ?? categoryHistoryKey(pluginType, id);
  const add = (key: string, item: CategoryHistoryItem) => {
    merged.set(key, item);
    for (const { url } of item.entry.outputs) if (url) keysByUrl.set(url, key);
  };
  for (const item of items) {
    const key = keyOf(item.channel.pluginType, item.entry);
    if (!merged.has(key)) add(key, item);
  }
  for (const { pluginType: serverType, pluginTitle, entry } of serverItems) {
    const pluginType = serverType ?? channel.pluginType;
    const key = keyOf(pluginType, entry);
    const known = merged.get(key);
    // Without a result, the page knows no more than is known here.
    if (known && entry.outputs.length === 0) continue;
    const [joined = entry] = known ? mergeHistoryEntries([entry], [known.entry]) : [];
    add(
      key,
      known
        ? { ...known, entry: joined }
        : { key, channel: channelOf(channel, pluginType), plugin: null, pluginTitle, entry },
    );
  }
  return [...merged.values()]
    .filter(({ entry }) => !deletedIds.has(entry.id))
    .sort((a, b) => newestFirst(a.entry, b.entry));
}

function channelOf(channel: ProjectPluginContext, pluginType: string): ProjectPluginContext {
  if (pluginType === channel.pluginType) return channel;
  const { projectId, category, name, inputMode } = channel;
  return { scopeKey: `${projectId}:${pluginType}`, projectId, pluginType, category, name, inputMode };
}
