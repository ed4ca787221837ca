// The current screen and the ways to others. `routePaths` writes a route as an address, `useHistorySync` keeps the address bar
// in step, and `routeAccess` says which screens need an account.
import { create } from 'zustand';
import type { AccountTab, AppRoute, GlobalSection, ProjectTab, WorkspaceTab } from '../appRoute';
import { ACCOUNT_PATHS, APP_PATHS, routeForAppPath } from './appPaths';
import { recordRecentProject } from './recentProjects';
import { workspaceTabOfPluginType } from './workspaceTabs';

interface NavigationState {
  /** The current screen. A change takes effect once the guards of unsaved work have let it pass. */
  route: AppRoute;
  /** The project opened last, which the plugin-start picker offers first. */
  lastProjectId: string | null;
  /** Whether the path names a screen. */
  navigatePath(path: string): boolean;
  goHome(): void;
  goProjects(): void;
  goRecents(): void;
  openProject(projectId: string, tab?: ProjectTab): void;
  openProjectPlugin(projectId: string, pluginType: string): void;
  setProjectWorkspaceTab(workspaceTab: WorkspaceTab): void;
  openGlobal(section: GlobalSection): void;
  openAccount(tab?: AccountTab): void;
}

export const NavigationStore = create<NavigationState>()((set, get) => ({
  route: { name: 'home' },
  lastProjectId: null,

  navigatePath: (path) => {
    const route = routeForAppPath(path);
    if (route) set({ route });
    return route !== null;
  },
  goHome: () => void get().navigatePath(APP_PATHS.home),
  goProjects: () => void get().navigatePath(APP_PATHS.projects),
  goRecents: () => set({ route: { name: 'recents' } }),

  openProject: (projectId, tab = 'overview') => {
    recordRecentProject(projectId);
    set(({ route }) => ({
      route:
        route.name === 'project' && route.projectId === projectId
          ? { ...route, tab }
          : { name: 'project', projectId, tab, workspaceTab: '2d' },
      lastProjectId: projectId,
    }));
  },
  openProjectPlugin: (projectId, pluginType) => {
    recordRecentProject(projectId);
    const workspaceTab = workspaceTabOfPluginType(pluginType);
    set({
      route: { name: 'project', projectId, tab: 'overview', workspaceTab, pluginType },
      lastProjectId: projectId,
    });
  },
  setProjectWorkspaceTab: (workspaceTab) =>
    set((state) => {
      const { route } = state;
      if (route.name !== 'project') return state;
      if (route.workspaceTab === workspaceTab) return { route: { ...route, tab: 'overview' } };
      return { route: { name: 'project', projectId: route.projectId, tab: 'overview', workspaceTab } };
    }),

  openGlobal: (section) => {
    if (section === 'library') get().navigatePath(APP_PATHS.plugins);
    else set({ route: { name: 'global', section } });
  },
  openAccount: (tab = 'settings') => {
    if (tab === 'validation') set({ route: { name: 'account', tab } });
    else get().navigatePath(ACCOUNT_PATHS[tab]);
  },
}));
