import { useCallback, useEffect, useMemo, useState } from 'react';
import { type AppServices, useServices } from '../../../app/core/services';
import { useUiLanguage } from '../../../text';
import type { Project } from '../../model/project';
import { ProjectDataRevisionStore } from '../../model/revisionStores';
import { type LocalProjectEntry, toProjectSummary } from '../hooks/projectSort';
import { useSortedProjectList } from '../hooks/useSortedProjectList';
import { localProjectsQuery } from './localProjectsQuery';

/** The projects on this device, in the order that the user chose. */
export function useLocalProjectList() {
  const { projects, workChannels } = useServices();
  const revision = ProjectDataRevisionStore((state) => state.revision);
  const [channelCounts, setChannelCounts] = useState<ReadonlyMap<string, number>>(new Map());
  const toEntry = useCallback(
    (project: Project): LocalProjectEntry => ({ project, channelCount: channelCounts.get(project.id) ?? 0 }),
    [channelCounts],
  );
  const summary = useCallback((project: Project) => toProjectSummary(toEntry(project)), [toEntry]);

  const { queryKey, queryFn } = localProjectsQuery(projects, revision);
  const { query, items, sort, setSort } = useSortedProjectList({
    queryKey,
    load: queryFn,
    summary,
    language: useUiLanguage(),
  });
  const data = useMemo(() => items.map(toEntry), [items, toEntry]);

  // Counting reads files of every project: nobody has to wait for it to see them.
  const { data: list } = query;
  useEffect(() => {
    let isCurrent = true;
    if (list) void countChannels(list, workChannels).then((counts) => isCurrent && setChannelCounts(counts));
    return () => {
      isCurrent = false;
    };
  }, [list, workChannels]);

  return { data, loading: query.isPending, error: query.error, retry: query.refetch, sort, setSort };
}

async function countChannels(
  projects: readonly Project[],
  workChannels: AppServices['workChannels'],
): Promise<Map<string, number>> {
  const counts = projects.map(async ({ id }): Promise<[string, number]> => {
    const channels = await workChannels.listByProject(id).catch(() => []);
    return [id, channels.length];
  });
  return new Map(await Promise.all(counts));
}
