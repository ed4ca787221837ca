// The history of a whole project on the server, page by page.
import { useQueryClient } from '@tanstack/react-query';
import { useEffect, useRef } from 'react';
import type { ApiClient } from '../../core/api/apiClient';
import { projectRequests } from '../../core/api/apiRoutes';
import { sendApiRequest } from '../../core/api/requests';
import { PLUGIN_TYPES_BY_SERVER_KEY, serverKeyForPluginType } from '../../core/plugins/pluginServerKeys';
import { useServices } from '../../core/services';
import { extensionFromUrl, resultFileName } from '../../projects/model/files/fileNames';
import type { MediaHistoryEntry, MediaHistoryOutput } from '../../projects/model/mediaHistory';
import { type ProjectHistoryItem, ProjectHistoryPage } from '../../projects/model/projectHistory';
import { ProjectDataRevisionStore } from '../../projects/model/revisionStores';
import { historyInputs, historyOutputKind } from '../generation/historyInspector';
import { useCursorPagination } from '../workspace-kit/useCursorPagination';
import type { ServerHistoryItem } from './mergeHistory';
import { useHistoryBindingsRevision } from './useHistoryBindingsRevision';

const PAGE_SIZE = 24;

export interface MediaHistoryPage {
  items: ServerHistoryItem[];
  nextCursor: string | null;
}

export async function fetchMediaHistoryPage(
  api: ApiClient,
  remoteProjectId: number,
  category: string,
  cursor: string | null = null,
  signal?: AbortSignal,
): Promise<MediaHistoryPage> {
  const request = projectRequests.history(remoteProjectId, { category, cursor, limit: PAGE_SIZE });
  const page = await sendApiRequest(api, request, ProjectHistoryPage, { signal });
  return {
    items: page.items.flatMap((item) => readItem(item, category) ?? []),
    nextCursor: (page.hasNext && page.nextCursor) || null,
  };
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

/** Newest first; without a server's side of the project there is nothing. */
export function useProjectMediaHistory(projectId: string, category: string) {
  const { apiClient, projects } = useServices();
  const queries = useQueryClient();
  const dataRevision = ProjectDataRevisionStore((state) => state.revision);
  const bindingsRevision = useHistoryBindingsRevision(projectId);
  const key = ['project-media-history', projectId, category];
  const scope = key.join(':');
  const revision = `${dataRevision}:${bindingsRevision}`;

  const shown = useRef({ scope, revision });
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key is the scope.
  useEffect(() => {
    const before = shown.current;
    shown.current = { scope, revision };
    if (before.scope === scope && before.revision !== revision) void queries.invalidateQueries({ queryKey: key });
  }, [queries, scope, revision]);

  return useCursorPagination({
    queryKey: key,
    initialPageParam: null as string | null,
    fetchPage: async (cursor, signal): Promise<MediaHistoryPage> => {
      const project = await projects.getById(projectId);
      if (!project?.remoteProjectId) return { items: [], nextCursor: null };
      return fetchMediaHistoryPage(apiClient, project.remoteProjectId, category, cursor, signal);
    },
  });
}
