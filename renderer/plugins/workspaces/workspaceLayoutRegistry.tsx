import type { ComponentType } from 'react';
import type { WorkspaceLayoutType } from '../../projects/model/pluginDefinition';
import { lazyWorkspace } from '../../ui';
import type { PluginWorkspaceProps } from './projectPluginContext';
import { CodeWorkspace, DocumentWorkspace } from './provisional/ProvisionalPluginWorkspace';
import { UpcomingWorkspace } from './UpcomingWorkspace';
import { WorkspaceLoading } from './WorkspaceLoading';

export type WorkspaceLayouts = Readonly<Record<WorkspaceLayoutType, ComponentType<PluginWorkspaceProps>>>;

/** One for all: changing between an image and an icon plugin keeps the workspace that is open. */
const MediaWorkspace = lazyWorkspace(
  async () => (await import('../media/MediaWorkspace')).MediaWorkspace,
  <WorkspaceLoading />,
);

/**
 * The component of each layout that a plugin's manifest can name. Rooms above this one can't stand here: `shell`
 * puts their workspaces over these rows where it shows a plugin.
 */
export const workspaceLayoutRegistry: WorkspaceLayouts = {
  DocumentWorkspace,
  ImageGenerationWorkspace: MediaWorkspace,
  SpriteSheetWorkspace: MediaWorkspace,
  SpriteEditorWorkspace: UpcomingWorkspace,
  UiIconSetWorkspace: MediaWorkspace,
  Ai3dGenerationWorkspace: UpcomingWorkspace,
  ThreeDLibraryCurationWorkspace: UpcomingWorkspace,
  AudioWorkspace: MediaWorkspace,
  CodeWorkspace,
  AgentChatWorkspace: UpcomingWorkspace,
  CodeEditorWorkspace: UpcomingWorkspace,
};
