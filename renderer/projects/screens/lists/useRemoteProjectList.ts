import { keepPreviousData, useQuery } from '@tanstack/react-query';
import { useServices } from '../../../core/services';
import type { Project } from '../../model/project';
import type { RemoteProjectSummary } from '../../model/projectServices';
import { ProjectDataRevisionStore } from '../../model/revisionStores';

/**
 * The account's projects on the server, where they can be imported. Finding out which of them are here already reads
 * the local projects once more, so it waits until the user sees those.
 */
export function useRemoteProjectList(localIsShown: boolean) {
  const { projectImport } = useServices();
  const revision = ProjectDataRevisionStore((state) => state.revision);
  return useQuery({
    queryKey: ['project-list', 'remote', revision],
    queryFn: async () => (await projectImport?.listRemoteProjects()) ?? [],
    placeholderData: keepPreviousData,
    enabled: projectImport !== undefined && localIsShown,
  });
}

/** The server projects that no project here stands for. */
export function unimportedRemoteProjects(
  remote: readonly RemoteProjectSummary[],
  local: readonly Project[],
): RemoteProjectSummary[] {
  const linked = new Set(local.map(({ remoteProjectId }) => remoteProjectId));
  return remote.filter(
    ({ remoteProjectId, alreadyImportedAs }) => alreadyImportedAs === null && !linked.has(remoteProjectId),
  );
}
