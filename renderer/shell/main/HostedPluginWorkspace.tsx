import type { ModelViewProps } from '../../code/assets/AssetPreviewDialog';
import { ProjectPluginWorkspace } from '../../plugins/workspaces/ProjectPluginWorkspace';
import { PresentationProvider } from '../../plugins/workspaces/presentation';
import type { PluginWorkspaceProps } from '../../plugins/workspaces/projectPluginContext';
import { WorkspaceLoading } from '../../plugins/workspaces/WorkspaceLoading';
import { type WorkspaceLayouts, workspaceLayoutRegistry } from '../../plugins/workspaces/workspaceLayoutRegistry';
import type { HostedPluginWorkspaceProps } from '../../projects/screens/workspace/ProjectWorkspaceScreen';
import { lazyWorkspace, WorkspaceBoundary } from '../../ui';

const Viewport3D = lazyWorkspace(async () => (await import('../../three_d/viewport/Viewport3D')).Viewport3D);

const ModelView = (props: ModelViewProps) => <Viewport3D {...props} />;

/** The workspaces of the rooms above the plugins' own take the place of its rows here. */
const layouts: WorkspaceLayouts = {
  ...workspaceLayoutRegistry,
  AgentChatWorkspace: lazyWorkspace(
    async () => (await import('../../agents/planning/screens/AgentChatWorkspace')).AgentChatWorkspace,
    <WorkspaceLoading />,
  ),
  Ai3dGenerationWorkspace: lazyWorkspace(
    async () => (await import('../../three_d/maker/Ai3dGenerationWorkspace')).Ai3dGenerationWorkspace,
    <WorkspaceLoading />,
  ),
  CodeEditorWorkspace: lazyWorkspace(
    async () => {
      const { CodeEditorWorkspace } = await import('../../code/workbench/CodeEditorWorkspace');
      return (props: PluginWorkspaceProps) => <CodeEditorWorkspace {...props} Viewport3D={ModelView} />;
    },
    <WorkspaceLoading />,
  ),
  SpriteEditorWorkspace: lazyWorkspace(
    async () => (await import('../../sprite/workspace/SpriteEditorChannelWorkspace')).SpriteEditorChannelWorkspace,
    <WorkspaceLoading />,
  ),
  ThreeDLibraryCurationWorkspace: lazyWorkspace(
    async () => (await import('../../three_d/curation/LibraryCurationWorkspace')).LibraryCurationWorkspace,
    <WorkspaceLoading />,
  ),
};

/** What the project's screen shows below its tabs. */
export function HostedPluginWorkspace({ pluginSelector, ...workspace }: HostedPluginWorkspaceProps) {
  return (
    <PresentationProvider pluginSelector={pluginSelector}>
      <WorkspaceBoundary scopeKey={`${workspace.projectId}:${workspace.pluginType}`}>
        <ProjectPluginWorkspace {...workspace} layouts={layouts} />
      </WorkspaceBoundary>
    </PresentationProvider>
  );
}
