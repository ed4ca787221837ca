// The history of a whole project on the server, page by page.
import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { AccountPlaces } from '../../core/accountPlaces';
import type { ApiClient } from '../../core/api/apiClient';
import { projectRequests } from '../../core/api/apiRoutes';
import { sendApiRequest } from '../../core/api/requests';
import { PLUGIN_TYPES_BY_SERVER_KEY, serverKeyForPluginType } from '../../core/plugins/pluginServerKeys';
import { useServices } from '../../core/services';
import { extensionFromUrl, resultFileName } from '../../projects/model/files/fileNames';
import type { MediaHistoryEntry, MediaHistoryOutput } from '../../projects/model/mediaHistory';
import { type ProjectHistoryItem, ProjectHistoryPage } from '../../projects/model/projectHistory';
import { ProjectDataRevisionStore } from '../../projects/model/revisionStores';
import { useScopedFallbackData } from '../../projects/model/useScopedFallbackData';
import { historyInputs, historyOutputKind } from '../generation/historyInspector';
import { historyBindingsStore } from '../historyBindingsStore';
import type { ServerHistoryItem } from './mergeHistory';
import { ServerHistory } from './serverHistory';
import { useHistoryBindingsRevision } from './useHistoryBindingsRevision';

const PAGE_SIZE = 24;
/** For whoever wants more than a page. */
const LARGEST_PAGE = 100;

interface MediaHistoryPage {
  items: ProjectMediaItem[];
  nextCursor: string | null;
}

type ProjectMediaItem = ServerHistoryItem & Pick<ProjectHistoryItem, 'id' | 'status' | 'createdAt'>;

export async function fetchMediaHistoryPage(
  api: ApiClient,
  remoteProjectId: number,
  category: string,
  cursor?: string,
  limit = PAGE_SIZE,
): Promise<MediaHistoryPage> {
  const request = projectRequests.history(remoteProjectId, { category, cursor, limit });
  const page = await sendApiRequest(api, request, ProjectHistoryPage);
  return {
    items: page.items.flatMap((item) => {
      const { id, status, createdAt } = item;
      const result = readItem(item, category);
      return result ? [{ id, status, createdAt, ...result }] : [];
    }),
    nextCursor: (page.hasNext && page.nextCursor) || null,
  };
}

interface ProjectCategory {
  remoteProjectId: number;
  /** As the server calls it. */
  category: string;
}

type ProjectMediaHistory = ServerHistory<ProjectMediaItem, string>;
const histories = new WeakMap<ApiClient, AccountPlaces<ProjectCategory, ProjectMediaHistory>>();

/** The results of all plugins of a category in a project. */
export function projectMediaHistory(api: ApiClient, place: ProjectCategory): ProjectMediaHistory {
  const known =
    histories.get(api) ??
    new AccountPlaces(
      ({ remoteProjectId, category }) => `${remoteProjectId}:${category}`,
      ({ remoteProjectId, category }) =>
        new ServerHistory({
          api,
          version: () => historyBindingsStore.getState().revision,
          onSurprise: () => historyBindingsStore.getState().invalidate(),
          readPage: async (cursor, missing) => {
            const limit = Math.max(PAGE_SIZE, Math.min(missing, LARGEST_PAGE));
            const { items, nextCursor } = await fetchMediaHistoryPage(api, remoteProjectId, category, cursor, limit);
            return { messages: items, nextCursor };
          },
        }),
    );
  histories.set(api, known);
  return known.at(place);
}

const RESULT_FIELDS = ['result', 'preview', 'thumbnailUrl', 'thumbnail_url', 'result_sheet'];
const textOf = (value: unknown) => (typeof value === 'string' && value !== '' ? value : undefined);

/** null for what is no result of the category. */
function readItem(item: ProjectHistoryItem, category: string): ServerHistoryItem | null {
  const { id, role, categoryCode, status, pluginKey, pluginTitle, content, createdAt } = item;
  if (role !== 'assistant' || categoryCode !== category || /^cancell?ed$/.test(status)) return null;
  const result = RESULT_FIELDS.map((field) => textOf(content[field])).find(Boolean);
  if (!result && status === 'completed') return null;

  const pluginType = PLUGIN_TYPES_BY_SERVER_KEY.get(pluginKey ?? '') ?? null;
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
      const history = projectMediaHistory(apiClient, { remoteProjectId, category });
      const items = await history.read({ atLeast: count, signal });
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
