import { useEffect, useState } from 'react';
import { useServices } from '../../core/services';
import type { Project } from '../../projects/model/project';
import { ProjectDataRevisionStore } from '../../projects/model/revisionStores';
import { bindingsRevision, historyBindingsStore } from '../historyBindingsStore';

const NONE: readonly number[] = [];

/** The server's work channels of a project's plugin, or of all its plugins. */
function workspaceIds(project: Project | null, pluginType?: string): number[] {
  const bindings = Object.entries(project?.pluginBindings ?? {});
  return bindings.flatMap(([type, { remoteWorkspaceId }]) =>
    remoteWorkspaceId && (!pluginType || type === pluginType) ? [remoteWorkspaceId] : [],
  );
}

/** Changes when the server's history of a project's plugin, or of any of its plugins, may have changed. */
export function useHistoryBindingsRevision(projectId: string, pluginType?: string): number {
  const { projects } = useServices();
  const dataRevision = ProjectDataRevisionStore((state) => state.revision);
  const scope = `${projectId}:${pluginType ?? ''}`;
  const [known, setKnown] = useState<{ scope: string; ids: readonly number[] }>({ scope, ids: NONE });

  // biome-ignore lint/correctness/useExhaustiveDependencies: the bindings are read again after every change of a project.
  useEffect(() => {
    let isCurrent = true;
    projects.getById(projectId).then(
      (project) => {
        if (isCurrent) setKnown({ scope, ids: workspaceIds(project, pluginType) });
      },
      (error: unknown) => console.warn('Could not resolve history bindings.', error),
    );
    return () => {
      isCurrent = false;
    };
  }, [projects, projectId, pluginType, scope, dataRevision]);

  const ids = known.scope === scope ? known.ids : NONE;
  return historyBindingsStore((state) => bindingsRevision(ids, state));
}
