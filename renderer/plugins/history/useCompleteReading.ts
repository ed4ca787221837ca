import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { useServices } from '../../core/services';
import type { PluginCategory } from '../../projects/model/pluginDefinition';
import { projectMediaHistory } from './projectMediaHistory';
import { pluginsOfCategory } from './useCategoryHistory';

/**
 * Reads everything again that a screen shows of the server's histories, once it is open and whenever people ask for it:
 * nobody reports what was deleted on another computer. What has changed reaches the screen like any other change.
 */
export function useCompleteReading(
  projectId: string,
  category: PluginCategory,
  serverCategory: string,
  enabled: boolean,
) {
  const services = useServices();
  const [since, setSince] = useState(() => performance.now());
  const query = useQuery({
    queryKey: ['media-history-complete', projectId, category, since],
    enabled,
    retry: false,
    gcTime: 0,
    staleTime: Number.POSITIVE_INFINITY,
    queryFn: async ({ signal }) => {
      const { mediaGeneration, projects, apiClient } = services;
      const [project, plugins] = await Promise.all([
        projects.getById(projectId),
        pluginsOfCategory(services, projectId, category),
      ]);
      const remoteProjectId = project?.remoteProjectId;
      await Promise.all([
        ...plugins.map(({ context }) => mediaGeneration.listHistory?.(context, { since, signal })),
        remoteProjectId &&
          projectMediaHistory(apiClient, remoteProjectId, serverCategory).read({
            atLeast: 0,
            since,
            signal,
          }),
      ]);
      return since;
    },
  });
  return { isReading: query.isFetching, hasFailed: query.isError, readAgain: () => setSince(performance.now()) };
}
