import { useState } from 'react';
import { useServices } from '../../core/services';
import { useLegacyAsyncData } from '../../core/useLegacyAsyncData';
import type { PluginDefinition } from '../model/pluginDefinition';
import { localRoot } from '../model/project';
import type { PersistArtifactRequest, PersistArtifactResult } from '../model/projectServices';
import { ProjectDataRevisionStore } from '../model/revisionStores';

type SaveRequest = Omit<PersistArtifactRequest, 'project' | 'plugin'>;

/** Saves files of a plugin into its project, or into a folder that the user picks. */
export function useProjectArtifactSave({ projectId }: { projectId: string }, plugin: PluginDefinition) {
  const { projects, persistCoordinator, scopedFs } = useServices();
  const { revision, bump } = ProjectDataRevisionStore();
  const { data: project } = useLegacyAsyncData(() => projects.getById(projectId), [projects, projectId, revision]);
  const [running, setRunning] = useState(0);

  return {
    project,
    /** Whether the project has a folder for the plugin's results. */
    pluginWorkspaceAvailable: project !== null && localRoot(project) !== null,
    busy: running > 0,
    /** Asks for a folder; null when the user cancels. */
    browse: () => scopedFs.selectExportDirectory(),
    /** null while the project isn't read yet. */
    async save(request: SaveRequest): Promise<PersistArtifactResult | null> {
      if (!project) return null;
      setRunning((count) => count + 1);
      try {
        const result = await persistCoordinator.persistArtifact({ ...request, project, plugin });
        bump();
        return result;
      } finally {
        setRunning((count) => count - 1);
      }
    },
  };
}
