import type { ComponentType } from 'react';
import type { ModelViewProps } from '../../code/assets/AssetPreviewDialog';
import type { WorkspaceLayouts } from '../../plugins/workspaces/ProjectPluginWorkspace';
import type { PluginWorkspaceProps } from '../../plugins/workspaces/projectPluginContext';
import { WorkspaceLoading } from '../../plugins/workspaces/WorkspaceLoading';
import { lazyWorkspace } from '../../ui';

const workspace = (load: () => Promise<ComponentType<PluginWorkspaceProps>>) =>
  lazyWorkspace(load, <WorkspaceLoading />);

/** One for all: changing between an image and an icon plugin keeps the workspace that is open. */
const MediaWorkspace = workspace(async () => (await import('../../plugins/media/MediaWorkspace')).MediaWorkspace);

const Viewport3D = lazyWorkspace(async () => (await import('../../three_d/viewport/Viewport3D')).Viewport3D);
const ModelView = (props: ModelViewProps) => <Viewport3D {...props} />;

/** The component of each layout that a plugin's manifest can name. */
export const workspaceLayoutRegistry: WorkspaceLayouts = {
  DocumentWorkspace: workspace(
    async () => (await import('../../plugins/workspaces/provisional/ProvisionalPluginWorkspace')).DocumentWorkspace,
  ),
  ImageGenerationWorkspace: MediaWorkspace,
  SpriteSheetWorkspace: MediaWorkspace,
  SpriteEditorWorkspace: workspace(
    async () => (await import('../../sprite/workspace/SpriteEditorChannelWorkspace')).SpriteEditorChannelWorkspace,
  ),
  UiIconSetWorkspace: MediaWorkspace,
  Ai3dGenerationWorkspace: workspace(
    async () => (await import('../../three_d/maker/Ai3dGenerationWorkspace')).Ai3dGenerationWorkspace,
  ),
  ThreeDLibraryCurationWorkspace: workspace(
    async () => (await import('../../three_d/curation/LibraryCurationWorkspace')).LibraryCurationWorkspace,
  ),
  AudioWorkspace: MediaWorkspace,
  CodeWorkspace: workspace(
    async () => (await import('../../plugins/workspaces/provisional/ProvisionalPluginWorkspace')).CodeWorkspace,
  ),
  AgentChatWorkspace: workspace(
    async () => (await import('../../agents/planning/screens/AgentChatWorkspace')).AgentChatWorkspace,
  ),
  CodeEditorWorkspace: workspace(async () => {
    const { CodeEditorWorkspace } = await import('../../code/workbench/CodeEditorWorkspace');
    return (props) => <CodeEditorWorkspace {...props} Viewport3D={ModelView} />;
  }),
};
