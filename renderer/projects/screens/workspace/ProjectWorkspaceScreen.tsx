import { Blocks, FolderX } from 'lucide-react';
import { type ComponentType, type ReactNode, useEffect, useMemo } from 'react';
import { z } from 'zod';
import type { WorkspaceTab } from '../../../core/appRoute';
import { DraftsOnDisk } from '../../../core/draftsOnDisk';
import { NavigationStore } from '../../../core/routes/navigationStore';
import { workspaceTabOf } from '../../../core/routes/workspaceTabs';
import { useTranslation, useUiText } from '../../../text';
import { EmptyState, FailureState, StringSelectBox, WorkspaceSkeleton } from '../../../ui';
import type { PluginDefinition } from '../../model/pluginDefinition';
import { ProjectDataRevisionStore } from '../../model/revisionStores';
import { isAccessError } from '../../model/useScopedFallbackData';
import type { WorkChannel } from '../../model/workChannel';
import { pickWorkspacePlugin } from '../hooks/projectWorkspaces';
import { type ProjectWorkspaceData, useProjectWorkspaceData } from '../hooks/useProjectWorkspaceData';
import { SetAsideNotice } from '../SetAsideNotice';
import { ProjectSettingsScreen } from './ProjectSettingsScreen';
import { ProjectTopBar } from './ProjectTopBar';

/** What the screen hands to the workspace that it hosts. */
export interface HostedPluginWorkspaceProps {
  projectId: string;
  pluginType: string;
  plugin: PluginDefinition;
  /** The project's older work channel of the plugin. */
  legacyChannel?: WorkChannel;
  /** Switches between the plugins of the tab; the workspace shows it among its tools. */
  pluginSelector: ReactNode;
}

interface ProjectWorkspaceScreenProps {
  projectId: string;
  workspaceTab?: WorkspaceTab;
  pluginType?: string;
  /** Shows the project's settings in place of a workspace. */
  settings?: boolean;
  /** The plugins' rooms lie above this one, so the shell hands their workspace in. */
  PluginWorkspace: ComponentType<HostedPluginWorkspaceProps>;
}

const TAB_LABELS: Record<WorkspaceTab, string> = {
  'game-design': 'Game planning',
  '2d': '2D',
  '3d': '3D',
  sound: 'Sound',
  'code-editor': 'Code Editor',
  'sprite-editor': 'Sprite Editor',
};

/** The tabs in which people choose among several plugins. */
const TABS_WITH_CHOICE: readonly WorkspaceTab[] = ['2d', 'sound'];

/** The plugin that was last used there, by project and tab: what people have entered waits in it. */
const lastPlugins = new DraftsOnDisk('quorvel_last_plugins_v1', z.string());

/** One project: its tabs, and below them the workspace of a plugin or the settings. */
export function ProjectWorkspaceScreen({
  projectId,
  workspaceTab = '2d',
  pluginType,
  settings = false,
  PluginWorkspace,
}: ProjectWorkspaceScreenProps) {
  const { t } = useTranslation();
  const text = useUiText();
  const { data, loading, isOutOfReach, serverPlugins, metadataError, retryMetadata } =
    useProjectWorkspaceData(projectId);
  const workspaces = useMemo(() => (data ? workspacesOf(data) : []), [data]);
  const hasChoice = TABS_WITH_CHOICE.includes(workspaceTab);
  const place = `${projectId} ${workspaceTab}`;
  useEffect(() => {
    if (hasChoice && pluginType) lastPlugins.keep(place, pluginType);
  }, [hasChoice, place, pluginType]);
  const wanted = pluginType ?? lastPlugins.find(place) ?? undefined;
  const { workspace, plugin } = pickWorkspacePlugin(workspaces, workspaceTab, wanted, 'first');
  const { goProjects, openProject, openProjectPlugin, setProjectWorkspaceTab } = NavigationStore.getState();

  const skeleton = (
    <div className="h-full p-4">
      <WorkspaceSkeleton label={t('workspace.loading')} />
    </div>
  );

  const showBody = () => {
    if (!data) {
      if (loading) return skeleton;
      return (
        <Centered>
          <EmptyState layout="stage" icon={<FolderX />} title={t('projectDetail.notFound')} />
        </Centered>
      );
    }
    if (settings) return <ProjectSettingsScreen key={projectId} project={data.project} />;
    if (!workspace || !plugin) {
      if (serverPlugins === 'loading') return skeleton;
      const isOffline = serverPlugins === 'unanswered';
      return (
        <Centered>
          <EmptyState
            layout="stage"
            icon={<Blocks />}
            title={t('projectPlugins.emptyTitle')}
            description={t(isOffline ? 'projectPlugins.offlineDescription' : 'projectPlugins.emptyDescription')}
          />
        </Centered>
      );
    }
    return (
      <PluginWorkspace
        // Another plugin of the same tab updates the workspace; another tab gets one of its own.
        key={`${projectId}:${workspace.key}`}
        projectId={projectId}
        pluginType={plugin.pluginType}
        plugin={plugin}
        legacyChannel={data.channels.find((channel) => channel.pluginType === plugin.pluginType)}
        pluginSelector={
          TABS_WITH_CHOICE.includes(workspace.key) && (
            <StringSelectBox
              ariaLabel={text('Plugin')}
              options={workspace.plugins.map(({ key, plugin: { displayName } }) => ({
                value: key,
                label: displayName,
              }))}
              value={plugin.pluginType}
              onChange={(chosen) => openProjectPlugin(projectId, chosen)}
              className="max-w-80"
            />
          )
        }
      />
    );
  };

  return (
    <div className="flex h-full min-h-0 flex-col">
      <ProjectTopBar
        projectName={data?.project.name}
        tabs={workspaces.map(({ key }) => ({ key, label: text(TAB_LABELS[key]) }))}
        active={workspace?.key}
        settings={settings}
        labels={{
          previous: text('Show previous items'),
          next: text('Show next items'),
          back: t('nav.projects'),
          settings: t('actions.projectSettings'),
          navigation: t('common.primaryNavigation'),
        }}
        onBack={goProjects}
        onSelect={setProjectWorkspaceTab}
        onSettings={() => openProject(projectId, 'settings')}
      />
      {isOutOfReach && (
        <Notice message={t('projectDetail.outOfReach')} onRetry={ProjectDataRevisionStore.getState().bump} />
      )}
      {data && metadataError && !isAccessError(metadataError) && (
        <Notice message={t('common.metadataError')} onRetry={retryMetadata} />
      )}
      {data && <SetAsideNotice list="entries" folder={data.project.quorvelRootPath} />}
      <div className="min-h-0 flex-1">{showBody()}</div>
    </div>
  );
}

function Notice({ message, onRetry }: { message: string; onRetry: () => void }) {
  const { t } = useTranslation();
  return (
    <div className="p-4">
      <FailureState layout="inline" message={message} retryLabel={t('common.retryMetadata')} onRetry={onRetry} />
    </div>
  );
}

function Centered({ children }: { children: ReactNode }) {
  return <div className="grid h-full place-items-center p-4">{children}</div>;
}

function workspacesOf({ workspaceTabs, plugins }: ProjectWorkspaceData) {
  const offered = plugins.filter(({ availability }) => availability !== 'disabled');
  return workspaceTabs.map(({ tab }) => ({
    key: tab,
    plugins: offered
      .filter(({ category, pluginType }) => workspaceTabOf(category, pluginType) === tab)
      .map((plugin) => ({ key: plugin.pluginType, plugin })),
  }));
}
