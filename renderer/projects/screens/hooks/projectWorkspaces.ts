import { z } from 'zod';
import type { ApiClient, RequestOptions } from '../../../core/api/apiClient';
import { projectRequests } from '../../../core/api/apiRoutes';
import { sendApiRequest } from '../../../core/api/requests';
import { WORKSPACE_TABS, type WorkspaceTab } from '../../../core/appRoute';
import { categorySegmentFor } from '../../../core/plugins/launchPaths';

const ProjectWorkspaceCategory = z.object({
  /** Such as "GAME_DESIGN"; the server may know categories that have no tab here. */
  categoryCode: z.string(),
  displayName: z.string(),
  sortNum: z.number(),
  isActive: z.boolean(),
});
type ProjectWorkspaceCategory = z.infer<typeof ProjectWorkspaceCategory>;

const ProjectWorkspaceCategories = z.object({ items: z.array(ProjectWorkspaceCategory) });

export interface WorkspaceTabEntry {
  tab: WorkspaceTab;
  /** The server's name for it. */
  label: string | null;
}

export async function fetchProjectWorkspaces(
  api: ApiClient,
  remoteProjectId: number,
  options?: RequestOptions,
): Promise<ProjectWorkspaceCategory[]> {
  const request = projectRequests.workspaces(remoteProjectId, 'APP');
  return (await sendApiRequest(api, request, ProjectWorkspaceCategories, options)).items;
}

/** The categories that can be worked in, in the server's order. */
function activeWorkspaceCategories(categories: readonly ProjectWorkspaceCategory[]): ProjectWorkspaceCategory[] {
  return categories
    .filter(({ isActive, categoryCode }) => isActive && categorySegmentFor(categoryCode) !== null)
    .sort((a, b) => a.sortNum - b.sortNum);
}

const withoutLabel = (tab: WorkspaceTab): WorkspaceTabEntry => ({ tab, label: null });

/** The tabs of a project: the server's categories, or all of them without a server, and always the editors. */
export function buildWorkspaceTabs(categories: readonly ProjectWorkspaceCategory[] | null): WorkspaceTabEntry[] {
  const production = categories?.length
    ? activeWorkspaceCategories(categories).flatMap(({ categoryCode, displayName }) => {
        const tab = categorySegmentFor(categoryCode);
        return tab ? [{ tab, label: displayName }] : [];
      })
    : WORKSPACE_TABS.slice(0, 4).map(withoutLabel);
  return [...production, withoutLabel('code-editor'), withoutLabel('sprite-editor')];
}

interface KeyedWorkspace<Key, Plugin> {
  key: Key;
  plugins: readonly { key: string; plugin: Plugin }[];
}

/** The workspace and the plugin that an address asks for. With `first`, an unknown workspace gives the first one. */
export function pickWorkspacePlugin<Key, Plugin>(
  workspaces: readonly KeyedWorkspace<Key, Plugin>[],
  workspaceKey: Key | undefined,
  pluginKey: string | undefined,
  fallback?: 'first',
): { workspace?: KeyedWorkspace<Key, Plugin>; plugin?: Plugin } {
  const wanted = workspaces.find(({ key }) => key === workspaceKey);
  const workspace = wanted ?? (fallback === 'first' ? workspaces[0] : undefined);
  const entry = workspace?.plugins.find(({ key }) => key === pluginKey) ?? workspace?.plugins[0];
  return { workspace, plugin: entry?.plugin };
}
