import { useQueryClient } from '@tanstack/react-query';
import { recentProjectsFor } from '../../../core/routes/recentProjects';
import { useServices } from '../../../core/services';
import { useLegacyAsyncData } from '../../../core/useLegacyAsyncData';
import { ProjectDataRevisionStore } from '../../model/revisionStores';
import { countChannels } from './countChannels';
import { readLocalProjects } from './localProjectsQuery';

/** The projects opened last on this device, newest first. */
export function useRecentProjects(limit = 24) {
  const { projects, workChannels } = useServices();
  const queries = useQueryClient();
  const revision = ProjectDataRevisionStore((state) => state.revision);
  return useLegacyAsyncData(async () => {
    const recent = recentProjectsFor(await readLocalProjects(queries, projects, revision), limit);
    const ids = recent.map(({ project }) => project.id);
    const channelCounts = await countChannels(ids, workChannels);
    return recent.map((entry) => ({ ...entry, channelCount: channelCounts.get(entry.project.id) ?? 0 }));
  }, [projects, workChannels, revision, limit]);
}
