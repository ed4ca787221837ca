import { useQuery, useQueryClient } from '@tanstack/react-query';
import { useMemo } from 'react';
import { type AppServices, useServices } from '../../core/services';
import type { GenerationContext } from '../../projects/model/generationContext';
import type { MediaHistoryEntry } from '../../projects/model/mediaHistory';
import type { PluginCategory, PluginDefinition } from '../../projects/model/pluginDefinition';
import { ProjectDataRevisionStore } from '../../projects/model/revisionStores';
import { usePluginMetadata } from '../../projects/model/usePluginMetadata';
import { useScopedFallbackData } from '../../projects/model/useScopedFallbackData';
import { buildProjectPluginContext, type ProjectPluginContext } from '../workspaces/projectPluginContext';
import { fetchQueryWithFallback } from './fetchQueryWithFallback';
import { type CategoryHistoryItem, entryGenerationContext, flattenChannelHistories } from './historyEntries';
import { readLocalHistory, readServerHistory } from './historySources';
import { mergeHistoryEntries, newestFirst } from './mergeHistory';
import { useHistoryBindingsRevision } from './useHistoryBindingsRevision';

interface CategoryHistory {
  entries: CategoryHistoryItem[];
  /** A source could not be read: what is known of it is old, or missing. */
  failed: boolean;
}

type HistoryServices = Pick<AppServices, 'plugins' | 'workChannels' | 'mediaHistory' | 'mediaGeneration' | 'projects'>;

/** Nothing in it depends on the language: the plugins' names come from the catalogue. */
const sameInEveryLanguage = (history: CategoryHistory) => history;

/** What all plugins of a category have made for a project. `ownEntries` is what the shown plugin knows of itself. */
export function useCategoryHistory(
  projectId: string,
  category: PluginCategory,
  channel: ProjectPluginContext,
  plugin: PluginDefinition,
  { ownEntries, enabled }: { ownEntries: readonly MediaHistoryEntry[]; enabled: boolean },
) {
  const services = useServices();
  const queries = useQueryClient();
  const { data: plugins, scope: metadataScope } = usePluginMetadata();
  const dataRevision = ProjectDataRevisionStore((state) => state.revision);
  const bindingsRevision = useHistoryBindingsRevision(projectId);
  const scope = JSON.stringify([metadataScope, projectId, category]);

  const query = useQuery({
    queryKey: ['media-category-history', projectId, category, metadataScope, dataRevision, bindingsRevision],
    queryFn: () => readCategory(services, { projectId, category, scope, queries }),
    retry: false,
    enabled,
  });
  const held = useScopedFallbackData({ data: query.data, error: query.error, scope, fallback: sameInEveryLanguage });

  const entries = useMemo(() => {
    const others = (held?.entries ?? []).filter(({ channel: { scopeKey } }) => scopeKey !== channel.scopeKey);
    const own = flattenChannelHistories([{ channel, plugin, entries: ownEntries }]);
    const all = own.length > 0 ? [...others, ...own].sort((a, b) => newestFirst(a.entry, b.entry)) : others;
    const known = new Map(plugins?.map((definition) => [definition.pluginType, definition]));
    return all.map((item) => {
      const current = known.get(item.channel.pluginType) ?? item.plugin;
      return current === item.plugin ? item : { ...item, plugin: current };
    });
  }, [held, channel, plugin, ownEntries, plugins]);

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
}

async function readCategory(
  services: HistoryServices,
  { projectId, category, scope, queries }: CategoryScope,
): Promise<CategoryHistory> {
  const [channels, plugins] = await Promise.all([
    services.workChannels.listByProject(projectId),
    services.plugins.list(),
  ]);
  const channelsByType = new Map(channels.map((channel) => [channel.pluginType, channel]));
  const histories = await Promise.all(
    plugins
      .filter((plugin) => plugin.category === category)
      .map(async (plugin) => {
        const channel = buildProjectPluginContext(projectId, plugin, channelsByType.get(plugin.pluginType));
        const context: GenerationContext = entryGenerationContext({ channel, plugin: null });
        const source = <T>(name: string, read: () => Promise<T>) =>
          fetchQueryWithFallback(queries, ['media-history-source', scope, plugin.pluginType, name], read);
        const [local, server] = await Promise.all([
          source('local', () => readLocalHistory(queries, services, context)),
          source('server', () => readServerHistory(queries, services, context)),
        ]);
        const entries = mergeHistoryEntries(server.data, local.data ?? []);
        return { channel, plugin, entries, failed: local.failed || server.failed };
      }),
  );
  return { entries: flattenChannelHistories(histories), failed: histories.some(({ failed }) => failed) };
}
