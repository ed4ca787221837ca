import { useQueryClient } from '@tanstack/react-query';
import { recentProjectsFor } from '../../../app/core/routes/recentProjects';
import { useServices } from '../../../app/core/services';
import { useLegacyAsyncData } from '../../../app/core/useLegacyAsyncData';
import { ProjectDataRevisionStore } from '../../model/revisionStores';
import { readLocalProjects } from './localProjectsQuery';

/** The projects opened last on this device, newest first. */
export function useRecentProjects(limit = 24) {
  const { projects, workChannels } = useServices();
  const queries = useQueryClient();
  const revision = ProjectDataRevisionStore((state) => state.revision);
  return useLegacyAsyncData(async () => {
    const recent = recentProjectsFor(await readLocalProjects(queries, projects, revision), limit);
    return Promise.all(
      recent.map(async (entry) => ({
        ...entry,
        channelCount: (await workChannels.listByProject(entry.project.id)).length,
      })),
    );
  }, [projects, workChannels, revision, limit]);
}
