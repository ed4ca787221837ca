import { beforeEach, expect, it, vi } from 'vitest';
import { NavigationStore } from './navigationStore';
import { readRecentProjects } from './recentProjects';

const navigation = NavigationStore.getState();
const route = () => NavigationStore.getState().route;

beforeEach(() => {
  localStorage.clear();
  NavigationStore.setState(NavigationStore.getInitialState());
});

it('keeps the workspace while the same project is opened again, and starts afresh in another', () => {
  navigation.openProjectPlugin('prj_1', 'sprite.sprite_editor');
  navigation.openProject('prj_1', 'settings');
  expect(route()).toEqual({
    name: 'project',
    projectId: 'prj_1',
    tab: 'settings',
    workspaceTab: 'sprite-editor',
    pluginType: 'sprite.sprite_editor',
  });
  navigation.openProject('prj_2');
  expect(route()).toEqual({ name: 'project', projectId: 'prj_2', tab: 'overview', workspaceTab: '2d' });
  expect(NavigationStore.getState().lastProjectId).toBe('prj_2');
  expect(readRecentProjects().map((entry) => entry.projectId)).toEqual(['prj_2', 'prj_1']);
});

it('drops the plugin when the workspace tab changes', () => {
  const listener = vi.fn();
  const unsubscribe = NavigationStore.subscribe(listener);
  navigation.setProjectWorkspaceTab('3d');
  expect(listener).not.toHaveBeenCalled();
  unsubscribe();

  navigation.openProjectPlugin('prj_1', 'ui_icon.app_icon');
  navigation.setProjectWorkspaceTab('2d');
  expect(route()).toMatchObject({ workspaceTab: '2d', pluginType: 'ui_icon.app_icon' });
  navigation.setProjectWorkspaceTab('3d');
  expect(route()).toEqual({ name: 'project', projectId: 'prj_1', tab: 'overview', workspaceTab: '3d' });
});

it('finds every fixed screen', () => {
  navigation.openAccount('password');
  expect(route()).toEqual({ name: 'account', tab: 'password' });
  navigation.openAccount('validation');
  expect(route()).toEqual({ name: 'account', tab: 'validation' });
  navigation.openGlobal('library');
  expect(route()).toEqual({ name: 'global', section: 'library' });
  expect(navigation.navigatePath('/nowhere')).toBe(false);
  expect(route()).toEqual({ name: 'global', section: 'library' });
  navigation.goHome();
  expect(route()).toEqual({ name: 'home' });
});
