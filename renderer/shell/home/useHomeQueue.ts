import { useQuery, useQueryClient } from '@tanstack/react-query';
import { useServices } from '../../core/services';
import { SessionStore } from '../../core/sessionStore';
import { ProjectDataRevisionStore, queueRevisionStore } from '../../projects/model/revisionStores';
import { countJobsByStatus } from '../../projects/queue/jobList';
import { readLocalProjects } from '../../projects/screens/lists/localProjectsQuery';

/** How many jobs of all projects are in which state. */
export function useHomeQueue() {
  const { projects, queue } = useServices();
  const queries = useQueryClient();
  const epoch = SessionStore((state) => state.sessionEpoch);
  const projectRevision = ProjectDataRevisionStore((state) => state.revision);
  const queueRevision = queueRevisionStore((state) => state.revision);
  return useQuery({
    queryKey: ['desktop-home', 'queue', epoch, projectRevision, queueRevision],
    queryFn: async () => {
      const all = await readLocalProjects(queries, projects, projectRevision);
      const jobs = await Promise.all(all.map(({ id }) => queue.listByProject(id)));
      return countJobsByStatus(jobs.flat());
    },
    // A job that goes on must not blank the counts.
    placeholderData: (earlier) => earlier,
  });
}
