// How the server's history and the one in the project are brought together without showing anything twice.
import type { GenerationContext } from '../../projects/model/generationContext';
import type { MediaHistory, MediaHistoryEntry, MediaHistoryOutput } from '../../projects/model/mediaHistory';
import type { PluginDefinition } from '../../projects/model/pluginDefinition';
import type { ProjectPluginContext } from '../workspaces/projectPluginContext';

/** An entry in the history of several plugins. */
export interface CategoryHistoryItem {
  /** Unique in its list. */
  key: string;
  channel: ProjectPluginContext;
  plugin: PluginDefinition | null;
  /** The server's name of the plugin. */
  pluginTitle?: string;
  entry: MediaHistoryEntry;
}

export function sameHistoryOutput(
  output: MediaHistoryOutput,
  other: MediaHistoryOutput,
  inSameEntry: boolean,
): boolean {
  if (output.url && output.url === other.url) return true;
  if (!inSameEntry) return false;
  if (output.kind === 'sound_code' && other.kind === 'sound_code') {
    return Boolean(output.code) && output.code === other.code;
  }
  return output.id === other.id && output.url === other.url && output.code === other.code;
}

/** Whether the server knows nothing of the entry. */
export function isLocalOnlyEntry({ origin, outputs }: MediaHistoryEntry): boolean {
  if (origin) return origin === 'local';
  return outputs.length > 0 && outputs.every(({ url, code }) => !url && !code);
}

export function entryGenerationContext({
  channel,
  plugin,
  pluginTitle,
}: Pick<CategoryHistoryItem, 'channel' | 'plugin' | 'pluginTitle'>): GenerationContext {
  const { projectId, pluginType, category, legacyWorkChannelId, name } = channel;
  return {
    projectId,
    pluginType,
    category,
    legacyWorkChannelId,
    pluginName: plugin?.displayName ?? pluginTitle ?? name,
  };
}

/** The number of the server's message that the entry shows; null for an entry of the project's own. */
function serverMessageId(entryId: string): number | null {
  const digits = /^msg_(\d+)$/.exec(entryId)?.[1];
  return digits === undefined ? null : Number(digits);
}

/** The same for one entry wherever it is listed: a message of the server is one item, whatever plugin lists it. */
export function categoryHistoryKey(pluginType: string, entryId: string): string {
  return serverMessageId(entryId) === null ? `${pluginType}:${entryId}` : entryId;
}

interface ChannelHistory extends Pick<CategoryHistoryItem, 'channel' | 'plugin'> {
  entries: readonly MediaHistoryEntry[];
}

/** The newest entry first. */
export function flattenChannelHistories(histories: readonly ChannelHistory[]): CategoryHistoryItem[] {
  return histories
    .flatMap(({ channel, plugin, entries }) =>
      entries.map((entry) => ({ key: `${channel.scopeKey}:${entry.id}`, channel, plugin, entry })),
    )
    .sort(({ entry: a }, { entry: b }) => Number(a.createdAt < b.createdAt) - Number(a.createdAt > b.createdAt));
}

interface HistoryServices {
  mediaGeneration: {
    /** Only where there is a server. */
    deleteHistory?(context: GenerationContext, messageIds: number[]): Promise<unknown>;
  };
  mediaHistory: Pick<MediaHistory, 'listEntries' | 'removeEntry'>;
}

/** Deletes it on the server first: when that fails, the project keeps it. */
export async function deleteMediaHistoryEntry(
  { mediaGeneration, mediaHistory }: HistoryServices,
  context: GenerationContext,
  entryId: string,
): Promise<void> {
  // An entry from a former server project belongs to this project alone: on the present one its number may be another message's.
  const local = await mediaHistory.listEntries(context);
  const isOwn = local.some((entry) => entry.id === entryId && isLocalOnlyEntry(entry));
  const messageId = isOwn ? null : serverMessageId(entryId);
  const deletion = messageId === null ? undefined : mediaGeneration.deleteHistory?.(context, [messageId]);
  await deletion;
  try {
    await mediaHistory.removeEntry(context, entryId);
  } catch (error) {
    if (!deletion) throw error;
    console.warn('[media-history] Local cleanup failed after server deletion', error);
  }
}
