// The history of a whole project on the server, page by page.
import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import type { ApiClient } from '../../core/api/apiClient';
import { unlessNotFound } from '../../core/api/apiError';
import { pluginKeyToType, serverKeyForPluginType } from '../../core/plugins/pluginServerKeys';
import { useServices } from '../../core/services';
import { extensionFromUrl, resultFileName } from '../../projects/model/files/fileNames';
import type { MediaHistoryEntry, MediaHistoryOutput } from '../../projects/model/mediaHistory';
import { type ProjectHistoryItem, readProjectHistoryPage } from '../../projects/model/projectHistory';
import { ProjectDataRevisionStore } from '../../projects/model/revisionStores';
import { useScopedFallbackData } from '../../projects/model/useScopedFallbackData';
import { historyInputs, historyOutputKind } from '../generation/historyInspector';
import type { ServerHistoryItem } from './mergeHistory';
import { projectHistories } from './projectHistories';
import type { HistoryPage, ServerMessage } from './serverHistory';
import { useHistoryBindingsRevision } from './useHistoryBindingsRevision';

const PAGE_SIZE = 24;

type ProjectMediaItem = ServerHistoryItem & ServerMessage;

export async function fetchMediaHistoryPage(
  api: ApiClient,
  remoteProjectId: number,
  { limit = PAGE_SIZE, ...query }: Parameters<typeof readProjectHistoryPage>[2],
): Promise<HistoryPage<ProjectMediaItem, string>> {
  const { items, ...page } = await readProjectHistoryPage(api, remoteProjectId, { ...query, limit });
  const messages = items.flatMap((item) => {
    const { id, status, createdAt } = item;
    const result = readItem(item, query.category);
    return result ? [{ id, status, createdAt, ...result }] : [];
  });
  return { ...page, messages };
}

const histories = new WeakMap<ApiClient, ReturnType<typeof projectHistories<ProjectMediaItem>>>();

/** The results of all plugins of a category in a project. */
export function projectMediaHistory(api: ApiClient, remoteProjectId: number, category: string) {
  const known = histories.get(api) ?? projectHistories(api, (...page) => fetchMediaHistoryPage(api, ...page));
  histories.set(api, known);
  return known.at({ remoteProjectId, category });
}

const RESULT_FIELDS = ['result', 'preview', 'thumbnailUrl', 'thumbnail_url', 'result_sheet'];
const textOf = (value: unknown) => (typeof value === 'string' && value !== '' ? value : undefined);

/** null for what is no result of the category. */
function readItem(item: ProjectHistoryItem, category: string): ServerHistoryItem | null {
  const { id, role, status, pluginKey, pluginTitle, content, createdAt } = item;
  if (role !== 'assistant' || /^cancell?ed$/.test(status)) return null;
  const result = RESULT_FIELDS.map((field) => textOf(content[field])).find(Boolean);
  if (!result && status === 'completed') return null;

  const pluginType = pluginKeyToType.get(pluginKey ?? '') ?? null;
  const kind = historyOutputKind(pluginType, category);
  const prefix = pluginType ? serverKeyForPluginType(pluginType) : pluginKey || 'result';
  const output = (part: string, url: string, index?: number): MediaHistoryOutput => ({
    id: `out_${id}${part}`,
    name: resultFileName(prefix, createdAt, kind === 'sound_code' ? '.js' : extensionFromUrl(url), index),
    kind,
    seed: String(id),
    aspect: '1:1',
    ...(kind === 'sound_code' ? { code: url } : { url }),
  });
  const sheet = textOf(content.result_sheet);
  const apng = textOf(content.apng);
  const outputs: MediaHistoryOutput[] = [
    ...(result ? [output('', result)] : []),
    ...(sheet && sheet !== result ? [{ ...output('_sheet', sheet, 1), kind: 'spritesheet' as const }] : []),
    ...(apng ? [{ ...output('_apng', apng, 1), kind: 'spritesheet' as const, animated: true }] : []),
  ];
  const entry: MediaHistoryEntry = {
    id: `msg_${id}`,
    origin: 'server',
    status: status as MediaHistoryEntry['status'],
    error: errorOf(content.error),
    createdAt,
    inputs: historyInputs(content),
    outputs,
    creditCost: 0,
  };
  return { pluginType, pluginTitle, entry };
}

function errorOf(error: unknown): string | undefined {
  const message = typeof error === 'object' && error !== null && 'message' in error ? error.message : error;
  return textOf(message);
}

/** Newest first, as many as people have come to; without a server's side of the project there is nothing. */
export function useProjectMediaHistory(projectId: string, category: string) {
  const { apiClient, projects } = useServices();
  const dataRevision = ProjectDataRevisionStore((state) => state.revision);
  const bindingsRevision = useHistoryBindingsRevision(projectId);
  const scope = `${projectId}:${category}`;
  const [wanted, setWanted] = useState({ scope, count: PAGE_SIZE });
  const count = wanted.scope === scope ? wanted.count : PAGE_SIZE;

  const query = useQuery({
    queryKey: ['project-media-history', projectId, category, dataRevision, bindingsRevision, count],
    queryFn: async ({ signal }): Promise<ShownHistory> => {
      const { remoteProjectId } = (await projects.getById(projectId)) ?? {};
      if (!remoteProjectId) return { items: [], hasMore: false };
      const history = projectMediaHistory(apiClient, remoteProjectId, category);
      // Deleted there, the project has its own history left.
      const items = await history.read({ atLeast: count, signal }).catch(unlessNotFound);
      if (!items) return { items: [], hasMore: false };
      return { items: items.slice(0, count), hasMore: items.length > count || !history.isWhole };
    },
    gcTime: 0,
    structuralSharing: false,
  });
  const { isFetching, isError, refetch } = query;
  // What stands there stays until there is more.
  const shown = useScopedFallbackData({ data: query.data, error: query.error, scope, fallback: unchanged });
  return {
    items: shown?.items ?? NO_ITEMS,
    isPending: query.isPending && shown === undefined,
    isFetching,
    isError,
    loadMore: shown?.hasMore && !isFetching ? () => setWanted({ scope, count: count + PAGE_SIZE }) : undefined,
    retry: () => void refetch(),
  };
}

interface ShownHistory {
  items: readonly ServerHistoryItem[];
  hasMore: boolean;
}
const unchanged = (history: ShownHistory) => history;
const NO_ITEMS: readonly ServerHistoryItem[] = [];
