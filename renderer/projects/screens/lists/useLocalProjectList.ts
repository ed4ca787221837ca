import { useCallback, useEffect, useMemo, useState } from 'react';
import { type AppServices, useServices } from '../../../core/services';
import { useUiLanguage } from '../../../text';
import { LimitedRuns } from '../../model/files/limitedRuns';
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

  // Counting reads files of every project, so it is done only for the order that needs it.
  const { data: list } = query;
  const counted = sort === 'channels' ? list : undefined;
  useEffect(() => {
    if (!counted) return;
    let isCurrent = true;
    const ids = counted.map(({ id }) => id);
    void countChannels(ids, workChannels).then((counts) => isCurrent && setChannelCounts(counts));
    return () => {
      isCurrent = false;
    };
  }, [counted, workChannels]);

  return { data, loading: query.isPending, error: query.error, retry: query.refetch, sort, setSort };
}

/** So many projects are read at once: more would keep other reads of the disk waiting. */
const AT_ONCE = 10;

/** How many work channels each project has. One whose channels can't be read counts as empty. */
async function countChannels(
  projectIds: readonly string[],
  workChannels: AppServices['workChannels'],
): Promise<Map<string, number>> {
  const runs = new LimitedRuns(AT_ONCE);
  const counts = projectIds.map(async (id): Promise<[string, number]> => {
    const channels = await runs.run(() => workChannels.listByProject(id)).catch(() => []);
    return [id, channels.length];
  });
  return new Map(await Promise.all(counts));
}
