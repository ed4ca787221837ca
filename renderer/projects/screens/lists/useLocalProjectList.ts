import { useServices } from '../../../app/core/services';
import { useUiLanguage } from '../../../text';
import { ProjectDataRevisionStore } from '../../model/revisionStores';
import { type LocalProjectEntry, toProjectSummary } from '../hooks/projectSort';
import { useSortedProjectList } from '../hooks/useSortedProjectList';

/** The projects on this device, in the order that the user chose. */
export function useLocalProjectList() {
  const { projects, workChannels } = useServices();
  const revision = ProjectDataRevisionStore((state) => state.revision);

  const load = async (): Promise<LocalProjectEntry[]> => {
    const list = await projects.list();
    const channels = await Promise.all(list.map(({ id }) => workChannels.listByProject(id)));
    return list.map((project, index) => ({ project, channelCount: channels[index]?.length ?? 0 }));
  };

  const { query, items, sort, setSort } = useSortedProjectList({
    queryKey: ['project-list', 'local', revision],
    load,
    summary: toProjectSummary,
    language: useUiLanguage(),
  });
  return { data: items, loading: query.isPending, error: query.error, retry: query.refetch, sort, setSort };
}
