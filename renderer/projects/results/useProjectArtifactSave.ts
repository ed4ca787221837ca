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
  const read = () => projects.getById(projectId);
  const { data: project, loading } = useLegacyAsyncData(read, [projects, projectId, revision]);
  const [running, setRunning] = useState(0);

  return {
    project,
    /** Whether the project has a folder for the plugin's results, as nearly all have. */
    pluginWorkspaceAvailable: project ? localRoot(project) !== null : loading,
    busy: running > 0,
    /** Asks for a folder; null when the user cancels. */
    browse: () => scopedFs.selectExportDirectory(),
    /** null without the project. */
    async save(request: SaveRequest): Promise<PersistArtifactResult | null> {
      setRunning((count) => count + 1);
      try {
        const current = project ?? (await read());
        if (!current) return null;
        const result = await persistCoordinator.persistArtifact({ ...request, project: current, plugin });
        bump();
        return result;
      } finally {
        setRunning((count) => count - 1);
      }
    },
  };
}
