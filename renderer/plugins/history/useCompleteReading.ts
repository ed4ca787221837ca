import { useQuery } from '@tanstack/react-query';
import { useEffect, useState } from 'react';
import { unlessNotFound } from '../../core/api/apiError';
import { useServices } from '../../core/services';
import type { PluginCategory } from '../../projects/model/pluginDefinition';
import { historyBindingsStore } from '../historyBindingsStore';
import { projectMediaHistory } from './projectMediaHistory';
import { pluginsOfCategory } from './useCategoryHistory';

/**
 * Reads everything again that a screen shows of the server's histories, when people ask for it: nobody reports what was
 * deleted on another computer. What has changed reaches the screen like any other change.
 */
export function useCompleteReading(projectId: string, category: PluginCategory, serverCategory: string) {
  const services = useServices();
  const [since, setSince] = useState<number | null>(null);
  const query = useQuery({
    queryKey: ['media-history-complete', projectId, category, since],
    enabled: since !== null,
    retry: false,
    gcTime: 0,
    staleTime: Number.POSITIVE_INFINITY,
    queryFn: async ({ signal }) => {
      const reading = { since: since ?? 0, signal };
      const { mediaGeneration, projects, apiClient } = services;
      const [project, plugins] = await Promise.all([
        projects.getById(projectId),
        pluginsOfCategory(services, projectId, category),
      ]);
      const remoteProjectId = project?.remoteProjectId;
      await Promise.all([
        ...plugins.map(({ context }) => mediaGeneration.listHistory?.(context, reading)),
        remoteProjectId &&
          projectMediaHistory(apiClient, remoteProjectId, serverCategory)
            .read({ ...reading, atLeast: 0 })
            .catch(unlessNotFound),
      ]);
      return since;
    },
  });
  const { isFetching, isError, refetch } = query;
  const connection = historyBindingsStore((state) => state.connectionRevision);
  // biome-ignore lint/correctness/useExhaustiveDependencies: what has failed is tried again with the next connection.
  useEffect(() => {
    if (isError) void refetch();
  }, [connection]);
  return { isReading: isFetching, hasFailed: isError, readAgain: () => setSince(performance.now()) };
}
