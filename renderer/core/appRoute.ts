export const WORKSPACE_TABS = ['game-design', '2d', '3d', 'sound', 'code-editor', 'sprite-editor'] as const;

export type WorkspaceTab = (typeof WORKSPACE_TABS)[number];
export type ProjectTab = 'overview' | 'settings';
export type GlobalSection = 'queue' | 'settings' | 'library';
export type AccountTab = 'settings' | 'subscription' | 'credits' | 'password' | 'withdrawal' | 'pricing' | 'validation';

/** The current screen. */
export type AppRoute =
  | { name: 'home' }
  | { name: 'projects' }
  | { name: 'recents' }
  | { name: 'project'; projectId: string; tab: ProjectTab; workspaceTab: WorkspaceTab; pluginType?: string }
  | { name: 'workchannel'; projectId: string; workChannelId: string }
  | { name: 'global'; section: GlobalSection }
  | { name: 'account'; tab: AccountTab }
  /** Any other address; `search` has no leading "?". */
  | { name: 'public'; pathname: string; search: string };
