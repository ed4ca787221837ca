import { useQuery } from '@tanstack/react-query';
import { useServices } from '../../../app/core/services';
import type { Project } from '../../model/project';
import type { RemoteProjectSummary } from '../../model/projectServices';
import { ProjectDataRevisionStore } from '../../model/revisionStores';

/** The account's projects on the server; asks only where projects can be imported. */
export function useRemoteProjectList() {
  const { projectImport } = useServices();
  const revision = ProjectDataRevisionStore((state) => state.revision);
  return useQuery({
    queryKey: ['project-list', 'remote', revision],
    queryFn: async () => (await projectImport?.listRemoteProjects()) ?? [],
    enabled: projectImport !== undefined,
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
