import { useQuery, useQueryClient } from '@tanstack/react-query';
import { useMemo } from 'react';
import { workspaceTabOf } from '../../core/routes/workspaceTabs';
import { type AppServices, useServices } from '../../core/services';
import type { GenerationContext } from '../../projects/model/generationContext';
import type { MediaHistoryEntry } from '../../projects/model/mediaHistory';
import type { PluginCategory, PluginDefinition } from '../../projects/model/pluginDefinition';
import { ProjectRemoteAccessError } from '../../projects/model/remoteAccess';
import { ProjectDataRevisionStore } from '../../projects/model/revisionStores';
import { usePluginMetadata } from '../../projects/model/usePluginMetadata';
import { useScopedFallbackData } from '../../projects/model/useScopedFallbackData';
import { buildProjectPluginContext, type ProjectPluginContext } from '../workspaces/projectPluginContext';
import { fetchQueryWithFallback } from './fetchQueryWithFallback';
import { type CategoryHistoryItem, entryGenerationContext, flattenChannelHistories } from './historyEntries';
import { mergeHistoryEntries, newestFirst } from './mergeHistory';
import { useHistoryBindingsRevision } from './useHistoryBindingsRevision';

interface CategoryHistory {
  entries: CategoryHistoryItem[];
  /** A source could not be read: what is known of it is old, or missing. */
  failed: boolean;
}

type HistoryServices = Pick<AppServices, 'plugins' | 'workChannels' | 'mediaHistory' | 'mediaGeneration'>;

/** Nothing in it depends on the language: the plugins' names come from the catalogue. */
const sameInEveryLanguage = (history: CategoryHistory) => history;

interface CategoryHistoryOptions {
  /** What the shown plugin knows of itself, newest first. */
  ownEntries: readonly MediaHistoryEntry[];
  /** As many of the newest are enough. */
  most: number;
  enabled: boolean;
}

/** What all plugins of a category have made for a project. */
export function useCategoryHistory(
  projectId: string,
  category: PluginCategory,
  channel: ProjectPluginContext,
  plugin: PluginDefinition,
  { ownEntries, most, enabled }: CategoryHistoryOptions,
) {
  const services = useServices();
  const queries = useQueryClient();
  const { data: plugins, scope: metadataScope } = usePluginMetadata();
  const dataRevision = ProjectDataRevisionStore((state) => state.revision);
  const bindingsRevision = useHistoryBindingsRevision(projectId);
  const scope = JSON.stringify([metadataScope, projectId, category]);

  const query = useQuery({
    queryKey: [
      ...['media-category-history', projectId, category, metadataScope, dataRevision, bindingsRevision],
      channel.pluginType,
    ],
    queryFn: ({ signal }) => readOthers(services, { projectId, category, scope, queries, signal }, channel.pluginType),
    // Whoever comes back may have made something meanwhile, in the sprite editor too.
    staleTime: 0,
    // Comparing thousands of entries takes longer than showing the newest.
    structuralSharing: false,
    retry: false,
    enabled,
  });
  const held = useScopedFallbackData({ data: query.data, error: query.error, scope, fallback: sameInEveryLanguage });

  const entries = useMemo(() => {
    const isOther = (item: CategoryHistoryItem) => item.channel.scopeKey !== channel.scopeKey;
    const others = (held?.entries ?? []).filter(isOther).slice(0, most);
    const own = flattenChannelHistories([{ channel, plugin, entries: ownEntries.slice(0, most) }]);
    const all = own.length > 0 ? [...others, ...own].sort((a, b) => newestFirst(a.entry, b.entry)) : others;
    const known = new Map(plugins?.map((definition) => [definition.pluginType, definition]));
    return all.map((item) => {
      const current = known.get(item.channel.pluginType) ?? item.plugin;
      return current === item.plugin ? item : { ...item, plugin: current };
    });
  }, [held, channel, plugin, ownEntries, most, plugins]);

  return {
    entries,
    loading: query.isPending && !held,
    error: query.isError || Boolean(held?.failed),
    fetching: query.isFetching,
    retry: () => void query.refetch(),
  };
}

interface CategoryScope {
  projectId: string;
  category: PluginCategory;
  scope: string;
  queries: ReturnType<typeof useQueryClient>;
  signal: AbortSignal;
}

async function readOthers(
  services: HistoryServices,
  { projectId, category, scope, queries, signal }: CategoryScope,
  shownType: string,
): Promise<CategoryHistory> {
  const all = await pluginsOfCategory(services, projectId, category);
  const plugins = all.filter(({ plugin }) => plugin.pluginType !== shownType);
  const histories = await Promise.all(
    plugins.map(async ({ plugin, channel, context }) => {
      const source = <T>(name: string, read: Parameters<typeof fetchQueryWithFallback<T>>[2]) =>
        fetchQueryWithFallback(queries, ['media-history-source', scope, plugin.pluginType, name], read, signal);
      const [local, server] = await Promise.all([
        source('local', () => services.mediaHistory.listEntries(context)),
        source('server', ({ signal }) => listServerHistory(services, context, signal)),
      ]);
      const entries = mergeHistoryEntries(server.data, local.data ?? []);
      return { channel, plugin, entries, failed: local.failed || server.failed };
    }),
  );
  return { entries: flattenChannelHistories(histories), failed: histories.some(({ failed }) => failed) };
}

/** null where the service has nothing of the plugin, or not for this account: then the project's folder tells all. */
async function listServerHistory(
  { mediaGeneration }: Pick<AppServices, 'mediaGeneration'>,
  context: GenerationContext,
  signal: AbortSignal,
): Promise<MediaHistoryEntry[] | null> {
  try {
    return (await mediaGeneration.listHistory?.(context, { signal })) ?? null;
  } catch (failure) {
    if (failure instanceof ProjectRemoteAccessError) return null;
    throw failure;
  }
}

/** All whose results its tab shows, edited sprites too. With what each needs to read its history in the project. */
export async function pluginsOfCategory(
  { workChannels, plugins }: Pick<AppServices, 'workChannels' | 'plugins'>,
  projectId: string,
  category: PluginCategory,
) {
  const [channels, all] = await Promise.all([workChannels.listByProject(projectId), plugins.list()]);
  const channelsByType = new Map(channels.map((channel) => [channel.pluginType, channel]));
  const tab = workspaceTabOf(category);
  return all
    .filter((plugin) => workspaceTabOf(plugin.category) === tab)
    .map((plugin) => {
      const channel = buildProjectPluginContext(projectId, plugin, channelsByType.get(plugin.pluginType));
      return { plugin, channel, context: entryGenerationContext({ channel, plugin: null }) };
    });
}
