import { useQuery } from '@tanstack/react-query';
import { useEffect, useMemo, useState } from 'react';
import { untilAnswered } from '../../../core/queryClient';
import { useServices } from '../../../core/services';
import { useLegacyAsyncData } from '../../../core/useLegacyAsyncData';
import type { PluginDefinition } from '../../model/pluginDefinition';
import type { Project } from '../../model/project';
import { ProjectDataRevisionStore } from '../../model/revisionStores';
import { usePluginMetadata } from '../../model/usePluginMetadata';
import { useLastFailure, useScopedFallbackData } from '../../model/useScopedFallbackData';
import type { WorkChannel } from '../../model/workChannel';
import { buildWorkspaceTabs, fetchProjectWorkspaces, type WorkspaceTabEntry } from './projectWorkspaces';

export interface ProjectWorkspaceData {
  project: Project;
  channels: WorkChannel[];
  /** Until the server answers, those that work without it. */
  plugins: PluginDefinition[];
  /** Until the server answers, those that every project can have. */
  workspaceTabs: WorkspaceTabEntry[];
}

interface WorkspaceDataState {
  /** null until the project has been read. From then on the last record stays, whatever becomes of later readings. */
  data: ProjectWorkspaceData | null;
  /** Whether the project is being read for the first time. */
  loading: boolean;
  /** The project was there before, and can't be read now: its folder has gone, or its disk. */
  isOutOfReach: boolean;
  /** What is known of the server's plugins. */
  serverPlugins: 'ready' | 'loading' | 'unanswered';
  /** Plugins or tabs could not be read; `retryMetadata` tries again. */
  metadataError: Error | null;
  retryMetadata: () => void;
}

interface StoredProject {
  project: Project;
  channels: WorkChannel[];
}

const readAgain = () => ProjectDataRevisionStore.getState().bump();

/**
 * Everything that the screen of a project shows, read again whenever project data changes. The project lies on this
 * computer, so it is there at once; what the server knows only refines it.
 */
export function useProjectWorkspaceData(projectId: string): WorkspaceDataState {
  const { projects, workChannels, apiClient } = useServices();
  const revision = ProjectDataRevisionStore((state) => state.revision);
  const plugins = usePluginMetadata();
  const { scope, language } = plugins;

  const stored = useLegacyAsyncData(async (): Promise<StoredProject | null> => {
    const project = await projects.getById(projectId);
    return project && { project, channels: await workChannels.listByProject(projectId) };
  }, [scope, projectId, revision]);
  const shown = useLastReading(projectId, stored.data);
  const isAway = stored.data === null && !stored.loading;
  useEffect(() => {
    if (!isAway) return;
    // People come back from where they have put the folder, or the disk, into its place.
    window.addEventListener('focus', readAgain);
    return () => window.removeEventListener('focus', readAgain);
  }, [isAway]);

  const remoteProjectId = shown?.project.remoteProjectId ?? null;
  const tabs = useQuery({
    queryKey: ['project-workspace-labels', scope, projectId, remoteProjectId, { locale: language }],
    queryFn: async () =>
      buildWorkspaceTabs(
        remoteProjectId === null ? null : await fetchProjectWorkspaces(apiClient, remoteProjectId, { language }),
      ),
    enabled: remoteProjectId !== null,
    refetchInterval: untilAnswered,
  });
  const projectScope = `${scope}:${projectId}`;
  const tabsFailure = useLastFailure(tabs, projectScope);
  const serverTabs = useScopedFallbackData({
    data: tabs.data,
    error: tabs.error,
    scope: projectScope,
    fallback: withoutLabels,
  });

  const data = useMemo(
    () => shown && { ...shown, plugins: plugins.data ?? [], workspaceTabs: serverTabs ?? buildWorkspaceTabs(null) },
    [shown, plugins.data, serverTabs],
  );
  return {
    data,
    loading: shown === null && stored.loading,
    isOutOfReach: isAway && shown !== null,
    serverPlugins: plugins.isUnanswered ? 'unanswered' : plugins.isPartial ? 'loading' : 'ready',
    metadataError: plugins.error ?? tabsFailure,
    retryMetadata: () => {
      void plugins.refetch();
      if (remoteProjectId !== null) void tabs.refetch();
    },
  };
}

/** What was read of this project last. What was read of another one never shows. */
function useLastReading(projectId: string, latest: StoredProject | null): StoredProject | null {
  const [last, setLast] = useState(latest);
  const current = latest?.project.id === projectId ? latest : null;
  if (current && current !== last) setLast(current);
  return current ?? (last?.project.id === projectId ? last : null);
}

const withoutLabels = (tabs: WorkspaceTabEntry[]) => tabs.map(({ tab }) => ({ tab, label: null }));
