import { useCallback, useEffect, useMemo, useState } from 'react';
import { useServices } from '../../../core/services';
import { useUiLanguage } from '../../../text';
import type { Project } from '../../model/project';
import { ProjectDataRevisionStore } from '../../model/revisionStores';
import { type LocalProjectEntry, toProjectSummary } from '../hooks/projectSort';
import { useSortedProjectList } from '../hooks/useSortedProjectList';
import { countChannels } from './countChannels';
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
