import { QueryClient, QueryClientProvider } from '@tanstack/react-query';
import { act, render, screen, waitFor } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { beforeEach, expect, it } from 'vitest';
import type { WorkspaceTab } from '../../../core/appRoute';
import { NavigationStore } from '../../../core/routes/navigationStore';
import { type AppServices, ServicesProvider } from '../../../core/services';
import { BuiltinPluginRepository } from '../../../plugins/catalog/builtinPluginRepository';
import type { PluginDefinition } from '../../model/pluginDefinition';
import { createProject } from '../../model/project';
import { createWorkChannelRecord } from '../../model/workChannel';
import { type HostedPluginWorkspaceProps, ProjectWorkspaceScreen } from './ProjectWorkspaceScreen';

const [builtin] = await new BuiltinPluginRepository().list();
const plugin = (pluginType: string, changes: Partial<PluginDefinition> = {}) =>
  ({
    ...builtin,
    pluginType,
    category: pluginType.split('.')[0],
    displayName: pluginType,
    ...changes,
  }) as PluginDefinition;

const sky = { ...createProject({ name: 'Sky' }), remoteProjectId: 7 };
const channel = createWorkChannelRecord({
  projectId: sky.id,
  folderId: null,
  name: 'Old themes',
  category: 'sound',
  pluginType: 'sound.bgm',
  inputMode: 'prompt_only',
});
const category = (categoryCode: string, sortNum: number, isActive = true) => ({
  categoryCode,
  displayName: 'From the server',
  sortNum,
  isActive,
});

const services = {
  projects: { getById: async (id: string) => (id === sky.id ? sky : null) },
  workChannels: { listByProject: async () => [channel] },
  plugins: {
    list: async () => [
      plugin('sound.sfx', { displayName: 'Effects' }),
      plugin('sound.bgm', { displayName: 'Music' }),
      plugin('image.artwork', { displayName: 'Artwork' }),
      plugin('code.godot', { availability: 'disabled' }),
      plugin('sprite.sprite_editor', { displayName: 'Sprites' }),
    ],
  },
  apiClient: {
    get: async () => ({
      items: [category('GAME_DESIGN', 0, false), category('IMAGE_GENERATION', 2), category('SOUND_GENERATION', 1)],
    }),
  },
} as unknown as AppServices;

function PluginWorkspace({ plugin, legacyChannel, pluginSelector }: HostedPluginWorkspaceProps) {
  return (
    <>
      <h2>{legacyChannel ? `${plugin.displayName} with ${legacyChannel.name}` : plugin.displayName}</h2>
      {pluginSelector}
    </>
  );
}

/** As the shell shows the route. */
function Screen() {
  const { route } = NavigationStore();
  if (route.name !== 'project') return <p>{route.name}</p>;
  return <ProjectWorkspaceScreen {...route} settings={route.tab === 'settings'} PluginWorkspace={PluginWorkspace} />;
}

function open(workspaceTab: WorkspaceTab, pluginType?: string, projectId = sky.id) {
  NavigationStore.setState({ route: { name: 'project', projectId, tab: 'overview', workspaceTab, pluginType } });
  // Failures show at once.
  const queries = new QueryClient({ defaultOptions: { queries: { retry: false } } });
  render(
    <ServicesProvider services={services}>
      <QueryClientProvider client={queries}>
        <Screen />
      </QueryClientProvider>
    </ServicesProvider>,
  );
}

const topBar = () => screen.getByRole('navigation', { name: 'Primary navigation' });
const current = () => topBar().querySelector('[aria-current="page"]');
const click = (name: string) => userEvent.setup().click(screen.getByRole('button', { name }));

beforeEach(() => localStorage.clear());

it("leads through the project's workspaces, to its settings and back to the projects", async () => {
  open('game-design');
  expect(topBar().textContent).toBe('Projects');
  // The project has no such tab, so the first one shows.
  await screen.findByRole('heading', { name: 'Effects' });
  expect(topBar().textContent).toBe('SkySound2DCode EditorSprite Editor');
  expect(current()?.textContent).toBe('Sound');

  await click('2D');
  await screen.findByRole('heading', { name: 'Artwork' });
  await click('Project settings');
  expect(screen.getByRole('heading', { name: 'Project settings' })).toBeDefined();
  expect(current()?.getAttribute('aria-label')).toBe('Project settings');
  await click('2D');
  expect(screen.getByRole('heading', { name: 'Artwork' })).toBeDefined();
  await click('Sky');
  expect(screen.getByText('projects')).toBeDefined();
});

it('offers the plugins of a tab where there can be several, and leads back to the one that was used', async () => {
  open('sound', 'sound.sfx');
  await screen.findByRole('heading', { name: 'Effects' });
  const user = userEvent.setup();
  await user.click(screen.getByRole('combobox', { name: 'Plugin' }));
  await user.click(screen.getByRole('option', { name: 'Music' }));
  expect(screen.getByRole('heading', { level: 2 }).textContent).toBe('Music with Old themes');
  await click('2D');
  await click('Sound');
  expect(screen.getByRole('heading', { level: 2 }).textContent).toBe('Music with Old themes');
  await click('Sky');
  act(() => NavigationStore.getState().openProject(sky.id));
  await user.click(await screen.findByRole('button', { name: 'Sound' }));
  expect(screen.getByRole('heading', { level: 2 }).textContent).toBe('Music with Old themes');
  // The next start leads there as well.
  window.dispatchEvent(new Event('pagehide'));
  expect(localStorage.getItem('quorvel_last_plugins_v1')).toContain('sound.bgm');

  act(() => NavigationStore.getState().setProjectWorkspaceTab('sprite-editor'));
  expect(screen.getByRole('heading', { level: 2 }).textContent).toBe('Sprites');
  expect(screen.queryByRole('combobox')).toBeNull();
});

it('says when there is nothing to work with', async () => {
  open('code-editor');
  await screen.findByText('No plugins available');
  act(() => NavigationStore.getState().openProject('prj_gone'));
  await screen.findByText('This project could not be found.');
  expect(topBar().textContent).toBe('Projects');
});

it('opens with what works on this computer when the service does not answer', async () => {
  const { plugins, apiClient } = services;
  const { get } = apiClient;
  const listAll = plugins.list;
  const noConnection = () => Promise.reject(new Error('No connection.'));
  const listBuiltin = async () => [plugin('sprite.sprite_editor')];
  services.plugins = { ...plugins, listCatalog: noConnection, list: listBuiltin, listBuiltin };
  apiClient.get = noConnection;
  open('sprite-editor');
  const editor = await screen.findByRole('heading', { name: 'sprite.sprite_editor' });
  expect(screen.getByRole('alert').textContent).toContain('Could not update display information.');
  expect(topBar().textContent).toBe('SkyGame planning2D3DSoundCode EditorSprite Editor');

  await click('Retry');
  await waitFor(() => expect(screen.getByRole('alert')).toBeDefined());
  services.plugins.listCatalog = async () => [];
  services.plugins.list = listAll;
  apiClient.get = get;
  await click('Retry');
  await waitFor(() => expect(editor.textContent).toBe('Sprites'));
  // Whatever was being edited is still there.
  expect(editor.isConnected).toBe(true);
  expect(screen.queryByRole('alert')).toBeNull();
  expect(topBar().textContent).toBe('SkySound2DCode EditorSprite Editor');
  services.plugins = plugins;
});
