/*
 * Picks the recent projects out of the shared local list, so that it needn't be read separately
 * for each user of it.
 */
import { useQueryClient } from '@tanstack/react-query';
import { recentProjectsFor } from '../../../core/routes/recentProjects';
import { useServices } from '../../../core/services';
import { useLegacyAsyncData } from '../../../core/useLegacyAsyncData';
import { ProjectDataRevisionStore } from '../../model/revisionStores';
import { readLocalProjects } from './localProjectsQuery';

/** The projects opened last on this device, newest first. */
export function useRecentProjects(limit = 24) {
  const { projects } = useServices();
  const queries = useQueryClient();
  const revision = ProjectDataRevisionStore((state) => state.revision);
  // The revision is both in the query key and in the dependencies: a bump runs this again and
  // misses the cached older list.
  return useLegacyAsyncData(
    async () => recentProjectsFor(await readLocalProjects(queries, projects, revision), limit),
    [projects, revision, limit],
  );
}
