// The 3D results of all plugins of a project, and what is done with several of them.
import { useQuery, useQueryClient } from '@tanstack/react-query';
import { useMemo, useState } from 'react';
import { useServices } from '../../../core/services';
import { fetchQueryWithFallback } from '../../../plugins/history/fetchQueryWithFallback';
import { isLocalOnlyEntry } from '../../../plugins/history/historyEntries';
import { newestFirst } from '../../../plugins/history/mergeHistory';
import { useHistoryBindingsRevision } from '../../../plugins/history/useHistoryBindingsRevision';
import { useHistoryReload } from '../../../plugins/history/useHistoryReload';
import { useSaveOutputs } from '../../../plugins/history/useSaveOutput';
import { parseThreeDMessageId } from '../../../plugins/threeD/modelFiles';
import type { ThreeDHistoryContent } from '../../../plugins/threeD/threeDRecords';
import { buildProjectPluginContext, type PluginWorkspaceProps } from '../../../plugins/workspaces/projectPluginContext';
import type { GenerationContext } from '../../../projects/model/generationContext';
import type { MediaHistoryEntry } from '../../../projects/model/mediaHistory';
import type { PluginDefinition } from '../../../projects/model/pluginDefinition';
import { ProjectDataRevisionStore } from '../../../projects/model/revisionStores';
import { usePluginMetadata } from '../../../projects/model/usePluginMetadata';
import { useScopedFallbackData } from '../../../projects/model/useScopedFallbackData';
import { type LoadHistory, type ModelContents, readThreeDHistory } from '../model/readThreeDHistory';

export interface ThreeDHistoryRow {
  key: string;
  projectId: string;
  pluginType: string;
  category: PluginDefinition['category'];
  plugin: PluginDefinition;
  entry: MediaHistoryEntry;
  /** What the server tells of it. */
  content?: ThreeDHistoryContent;
}

const rowsOf = (
  projectId: string,
  plugin: PluginDefinition,
  entries: readonly MediaHistoryEntry[],
  contents: ModelContents,
): ThreeDHistoryRow[] =>
  entries.map((entry) => ({
    key: `${plugin.pluginType}:${entry.id}`,
    projectId,
    pluginType: plugin.pluginType,
    plugin,
    entry,
    category: plugin.category,
    content: contents.get(parseThreeDMessageId(entry.id) ?? -1),
  }));

const unchanged = <T>(data: T): T => data;

export function useThreeDCategoryHistory(
  { channel, plugin }: PluginWorkspaceProps,
  ownEntries: readonly MediaHistoryEntry[],
  ownContents: ModelContents,
) {
  const services = useServices();
  const queries = useQueryClient();
  const metadata = usePluginMetadata();
  const { projectId, pluginType } = channel;
  const scope = JSON.stringify([metadata.scope, channel.scopeKey]);
  const revision = ProjectDataRevisionStore((state) => state.revision);
  const bindings = useHistoryBindingsRevision(projectId);
  const [openedAt] = useState(() => performance.now());

  const query = useQuery({
    queryKey: ['three-d-category-history', scope, revision, bindings],
    queryFn: async () => {
      const { projects, plugins, workChannels } = services;
      const [project, all, channels] = await Promise.all([
        projects.getById(projectId),
        plugins.list(),
        workChannels.listByProject(projectId),
      ]);
      const others = project ? all.filter((each) => each.category === 'three_d' && each.pluginType !== pluginType) : [];
      let failed = false;
      const rows = await Promise.all(
        others.map(async (other) => {
          const legacy = channels.filter((each) => each.pluginType === other.pluginType).at(-1);
          const { name, category, legacyWorkChannelId } = buildProjectPluginContext(projectId, other, legacy);
          const context: GenerationContext = {
            projectId,
            pluginType: other.pluginType,
            category,
            pluginName: name,
            ...(legacyWorkChannelId && { legacyWorkChannelId }),
          };
          const load: LoadHistory = async (kind, read, fallback) => {
            const key = ['three-d-history-source', scope, other.pluginType, kind];
            const source = await fetchQueryWithFallback(queries, key, read).catch(() => ({
              data: undefined,
              failed: true,
            }));
            failed ||= source.failed;
            return source.data ?? fallback;
          };
          const { entries, contents, failure } = await readThreeDHistory(services, context, { since: openedAt }, load);
          failed ||= failure !== null;
          return rowsOf(projectId, other, entries, contents);
        }),
      );
      return { rows: rows.flat(), failed };
    },
  });
  const { data, error, refetch } = query;
  useHistoryReload(() => void refetch());
  const known = useScopedFallbackData({ data, error, scope, fallback: unchanged });

  const entries = useMemo(() => {
    const current = new Map(metadata.data?.map((each) => [each.pluginType, each]));
    const own = rowsOf(projectId, plugin, ownEntries, ownContents);
    const rows = [...own, ...(known?.rows ?? [])].sort((a, b) => newestFirst(a.entry, b.entry));
    return rows.map((row) => ({
      ...row,
      plugin: current.get(row.pluginType) ?? row.plugin,
    }));
  }, [projectId, plugin, ownEntries, ownContents, known, metadata.data]);
  return {
    entries,
    loading: query.isPending && known === undefined,
    error: error !== null || known?.failed === true,
    fetching: query.isFetching,
    retry: () => void refetch(),
  };
}

/** `onDeleted` hears of each row as soon as it is gone. */
export function useThreeDHistoryActions(onDeleted: (row: ThreeDHistoryRow) => void) {
  const { workChannels, threeDGeneration, mediaHistory } = useServices();
  const saveOutputs = useSaveOutputs(1);
  const contextOf = async ({
    projectId,
    pluginType,
    category,
    plugin,
  }: ThreeDHistoryRow): Promise<GenerationContext> => {
    const channels = await workChannels.listByProject(projectId);
    const legacy = channels.find((each) => each.pluginType === pluginType);
    return {
      projectId,
      pluginType,
      category,
      pluginName: plugin.displayName,
      ...(legacy && { legacyWorkChannelId: legacy.id }),
    };
  };
  /** Screens look up again which results have a file. */
  const { bump } = ProjectDataRevisionStore.getState();
  return {
    download: async (rows: readonly ThreeDHistoryRow[]): Promise<boolean> => {
      const modelsIn = async (row: ThreeDHistoryRow) => {
        const context = await contextOf(row);
        const models = row.entry.outputs.filter(({ kind }) => kind === 'model');
        return models.map((output) => ({ output, context, entry: row.entry }));
      };
      try {
        return await saveOutputs((await Promise.all(rows.map(modelsIn))).flat());
      } finally {
        bump();
      }
    },
    delete: async (rows: readonly ThreeDHistoryRow[]): Promise<void> => {
      try {
        for (const row of rows) {
          const context = await contextOf(row);
          const messageId = isLocalOnlyEntry(row.entry) ? null : parseThreeDMessageId(row.entry.id);
          if (messageId !== null) await threeDGeneration.deleteHistory(context, [messageId]);
          onDeleted(row);
          await mediaHistory.removeEntry(context, row.entry.id);
        }
      } finally {
        bump();
      }
    },
  };
}
