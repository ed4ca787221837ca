import type { ComponentType } from 'react';
import type { WorkspaceLayoutType } from '../../projects/model/pluginDefinition';
import { lazyWorkspace } from '../../ui';
import type { PluginWorkspaceProps } from './projectPluginContext';
import { UpcomingWorkspace } from './UpcomingWorkspace';

export type WorkspaceLayouts = Readonly<Record<WorkspaceLayoutType, ComponentType<PluginWorkspaceProps>>>;

/**
 * The component of each layout that a plugin's manifest can name. Rooms above this one can't stand here: `shell`
 * puts their workspaces over these rows where it shows a plugin.
 */
export const workspaceLayoutRegistry: WorkspaceLayouts = {
  DocumentWorkspace: UpcomingWorkspace,
  ImageGenerationWorkspace: UpcomingWorkspace,
  SpriteSheetWorkspace: UpcomingWorkspace,
  SpriteEditorWorkspace: UpcomingWorkspace,
  UiIconSetWorkspace: UpcomingWorkspace,
  Ai3dGenerationWorkspace: UpcomingWorkspace,
  ThreeDLibraryCurationWorkspace: UpcomingWorkspace,
  AudioWorkspace: UpcomingWorkspace,
  CodeWorkspace: UpcomingWorkspace,
  AgentChatWorkspace: UpcomingWorkspace,
  CodeEditorWorkspace: UpcomingWorkspace,
};
