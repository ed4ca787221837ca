import { useEffect, useState } from 'react';
import { useServices } from '../../core/services';
import { ProjectDataRevisionStore } from '../../projects/model/revisionStores';
import { historyBindingsStore } from '../historyBindingsStore';
import { bindingsRevision, workspaceIds } from './historySources';

const NONE: readonly number[] = [];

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
