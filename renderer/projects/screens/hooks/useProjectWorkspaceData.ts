import { useQuery } from '@tanstack/react-query';
import { useServices } from '../../../core/services';
import { useLegacyAsyncData } from '../../../core/useLegacyAsyncData';
import type { PluginDefinition } from '../../model/pluginDefinition';
import type { Project } from '../../model/project';
import { ProjectDataRevisionStore } from '../../model/revisionStores';
import { usePluginMetadata } from '../../model/usePluginMetadata';
import { isAccessError, isUnanswered, useScopedFallbackData } from '../../model/useScopedFallbackData';
import type { WorkChannel } from '../../model/workChannel';
import { buildWorkspaceTabs, fetchProjectWorkspaces, type WorkspaceTabEntry } from './projectWorkspaces';

export interface ProjectWorkspaceData {
  project: Project;
  channels: WorkChannel[];
  plugins: PluginDefinition[];
  workspaceTabs: WorkspaceTabEntry[];
}

interface WorkspaceDataState {
  /** null until everything is there. */
  data: ProjectWorkspaceData | null;
  loading: boolean;
  error: Error | null;
  /** Plugins or tabs could not be read; `retryMetadata` tries again. */
  metadataError: Error | null;
  retryMetadata: () => void;
}

/** Everything that the screen of a project shows, read again whenever project data changes. */
export function useProjectWorkspaceData(projectId: string): WorkspaceDataState {
  const { projects, workChannels, apiClient } = useServices();
  const revision = ProjectDataRevisionStore((state) => state.revision);
  const plugins = usePluginMetadata();
  const { scope, language } = plugins;

  const stored = useLegacyAsyncData(async () => {
    const project = await projects.getById(projectId);
    return { project, channels: project ? await workChannels.listByProject(projectId) : [] };
  }, [scope, projectId, revision]);
  // While another project loads, the data is still that of the one before.
  const isCurrent = !isAccessError(stored.error) && stored.data?.project?.id === projectId;
  const project = isCurrent ? (stored.data?.project ?? null) : null;
  const remoteProjectId = project?.remoteProjectId ?? null;

  const tabs = useQuery({
    queryKey: ['project-workspace-labels', scope, projectId, remoteProjectId, { locale: language }],
    queryFn: async () =>
      buildWorkspaceTabs(
        remoteProjectId === null ? null : await fetchProjectWorkspaces(apiClient, remoteProjectId, { language }),
      ),
    enabled: project !== null,
  });
  const knownTabs = useScopedFallbackData({
    data: tabs.data,
    error: tabs.error,
    scope: `${scope}:${projectId}`,
    fallback: withoutLabels,
  });
  // The project's files are here, whether the server can be asked or not.
  const workspaceTabs = knownTabs ?? (isUnanswered(tabs) ? buildWorkspaceTabs(null) : undefined);

  const metadataError = plugins.error ?? tabs.error;
  return {
    data:
      project && stored.data && plugins.data && workspaceTabs
        ? { project, channels: stored.data.channels, plugins: plugins.data, workspaceTabs }
        : null,
    loading:
      stored.loading || (!plugins.data && plugins.isPending) || (project !== null && !workspaceTabs && tabs.isPending),
    error: stored.error ?? metadataError,
    metadataError,
    retryMetadata: () => {
      void plugins.refetch();
      void tabs.refetch();
    },
  };
}

const withoutLabels = (tabs: WorkspaceTabEntry[]) => tabs.map(({ tab }) => ({ tab, label: null }));
