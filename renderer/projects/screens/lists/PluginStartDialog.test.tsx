import { QueryClient, QueryClientProvider } from '@tanstack/react-query';
import { act, render, screen, waitFor } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { beforeEach, expect, it } from 'vitest';
import { NavigationStore } from '../../../core/routes/navigationStore';
import { type AppServices, ServicesProvider } from '../../../core/services';
import { NewProjectDialogStore, PluginStartStore } from '../../model/dialogStores';
import { createProject } from '../../model/project';
import { PluginStartDialog } from './PluginStartDialog';

const [sky, ash] = ['Sky', 'Ash'].map((name) => createProject({ name })) as [
  ReturnType<typeof createProject>,
  ReturnType<typeof createProject>,
];
const services = {
  projects: {
    list: async () => [sky, ash],
    getById: async (id: string) => [sky, ash].find((one) => one.id === id) ?? null,
  },
  plugins: { list: async () => [{ pluginType: 'image.artwork', category: 'image', displayName: 'Artwork' }] },
} as unknown as AppServices;
const user = userEvent.setup();
const route = () => NavigationStore.getState().route;

beforeEach(() => {
  localStorage.clear();
  NavigationStore.setState({ route: { name: 'home' }, lastProjectId: null });
  PluginStartStore.getState().close();
  NewProjectDialogStore.getState().close();
});

function start(pluginType: string) {
  PluginStartStore.getState().open(pluginType);
  // Failures show at once.
  const queries = new QueryClient({ defaultOptions: { queries: { retry: false } } });
  render(
    <ServicesProvider services={services}>
      <QueryClientProvider client={queries}>
        <PluginStartDialog />
      </QueryClientProvider>
    </ServicesProvider>,
  );
}

const startButton = () => screen.getByRole<HTMLButtonElement>('button', { name: 'Start' });
const selected = () => screen.findByRole('option', { selected: true });

it('starts a plugin in the open project at once', async () => {
  NavigationStore.getState().openProject(ash.id);
  start('image.artwork');
  await waitFor(() => expect(route()).toMatchObject({ projectId: ash.id, pluginType: 'image.artwork' }));
  expect(screen.queryByRole('dialog')).toBeNull();
  expect(PluginStartStore.getState().isOpen).toBe(false);
});

it('offers the project that was opened last before a restart', async () => {
  NavigationStore.getState().openProject(ash.id);
  NavigationStore.setState({ route: { name: 'home' }, lastProjectId: null });
  start('image.artwork');
  expect((await selected()).textContent).toBe('Ash');
});

it('offers the project opened last, or the first when that is gone', async () => {
  NavigationStore.setState({ lastProjectId: ash.id });
  start('image.artwork');
  expect((await selected()).textContent).toBe('Ash');
  act(() => NavigationStore.setState({ lastProjectId: 'prj_gone' }));
  expect((await selected()).textContent).toBe('Sky');

  (await selected()).focus();
  await user.keyboard('{ArrowDown}');
  expect(document.activeElement?.textContent).toBe('Ash');
  expect(await screen.findByText('Artwork')).toBeDefined();
  await user.click(startButton());
  await waitFor(() => expect(route()).toMatchObject({ projectId: ash.id, pluginType: 'image.artwork' }));
});

it('lets the user choose when the open project is gone', async () => {
  NavigationStore.getState().openProject('prj_gone');
  start('image.artwork');
  expect((await selected()).textContent).toBe('Sky');
});

it('starts nothing that the catalogue lacks, and keeps the plugin for a new project', async () => {
  start('image.unknown');
  await selected();
  expect(startButton().disabled).toBe(true);
  expect(screen.queryByText('Selected plugin')).toBeNull();
  await user.click(screen.getByRole('button', { name: '+ New Project' }));
  expect(NewProjectDialogStore.getState().isOpen).toBe(true);
  expect(PluginStartStore.getState().consumePendingProjectCreation()).toBe('image.unknown');
});
