import type { WorkspaceTab } from '../appRoute';

const TAB_BY_CATEGORY: Partial<Record<string, WorkspaceTab>> = {
  planning: 'game-design',
  three_d: '3d',
  sound: 'sound',
  code: 'code-editor',
};

/** The tab of a project under which a plugin works; without its type, the one that shows what the category has made. */
export function workspaceTabOf(category: string, pluginType?: string): WorkspaceTab {
  if (pluginType === 'sprite.sprite_editor') return 'sprite-editor';
  return TAB_BY_CATEGORY[category] ?? '2d';
}

export function workspaceTabOfPluginType(pluginType: string): WorkspaceTab {
  const [category = ''] = pluginType.split('.');
  return workspaceTabOf(category, pluginType);
}
