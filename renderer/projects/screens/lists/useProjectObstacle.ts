import { keepPreviousData, useQuery } from '@tanstack/react-query';
import { useServices } from '../../../core/services';
import type { ProjectObstacle } from '../../model/projectServices';
import { ProjectDataRevisionStore } from '../../model/revisionStores';

/** Debounced: cards that are only scrolled past cost no look at the disk. */
const GLANCE_MS = 150;

/**
 * Why the project can't be opened; null while nothing speaks against it. It is found out for the cards in sight alone: a
 * list of thousands is there before the disk has been asked about any of them.
 */
export function useProjectObstacle(projectId: string): ProjectObstacle | null {
  const { projectFolders } = useServices();
  const revision = ProjectDataRevisionStore((state) => state.revision);
  const { data } = useQuery({
    queryKey: ['project-obstacle', projectId, revision],
    queryFn: async ({ signal }) => {
      await new Promise((resolve) => setTimeout(resolve, GLANCE_MS));
      return signal.aborted || !projectFolders ? null : projectFolders.findObstacle(projectId);
    },
    enabled: projectFolders !== undefined,
    placeholderData: keepPreviousData,
    staleTime: 0,
    // People come back from where they have moved the folder.
    refetchOnWindowFocus: true,
  });
  return data ?? null;
}
