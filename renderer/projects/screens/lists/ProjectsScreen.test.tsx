import { QueryClient, QueryClientProvider } from '@tanstack/react-query';
import { act, render, screen, waitFor, within } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { beforeEach, expect, it, vi } from 'vitest';
import { NavigationStore } from '../../../core/routes/navigationStore';
import { type AppServices, ServicesProvider } from '../../../core/services';
import { gate } from '../../../core/testing/gate';
import { createProject, type Project } from '../../model/project';
import type { RemoteProjectSummary } from '../../model/projectServices';
import { ProjectDataRevisionStore } from '../../model/revisionStores';
import { ProjectsScreen } from './ProjectsScreen';

const project = (name: string, updatedAt: string, more: Partial<Project> = {}): Project => ({
  ...createProject({ name }),
  id: `prj_${name}`,
  audit: { createdAt: updatedAt, updatedAt },
  ...more,
});
const remote = (remoteProjectId: number, name: string, more: Partial<RemoteProjectSummary> = {}) => ({
  remoteProjectId,
  name,
  folderCount: 1,
  channelCount: 5,
  alreadyImportedAs: null,
  ...more,
});

const projects = { list: vi.fn() };
const projectImport = { listRemoteProjects: vi.fn(), retryCleanup: vi.fn(), importProject: vi.fn() };
const projectConnection = { deleteRemote: vi.fn() };
const scopedFs = { selectDirectory: vi.fn() };
const openLocalProjectFolder = vi.fn();
let countChannels: (projectId: string) => Promise<unknown[]>;
const user = userEvent.setup();

beforeEach(() => {
  vi.resetAllMocks();
  countChannels = async () => [];
  projects.list.mockResolvedValue([]);
  projectImport.listRemoteProjects.mockResolvedValue([]);
  act(() => NavigationStore.getState().goProjects());
});

function open(services: object = { projectImport, projectConnection }) {
  const all = { projects, workChannels: { listByProject: (id: string) => countChannels(id) }, scopedFs, ...services };
  // Failures show at once.
  const queries = new QueryClient({ defaultOptions: { queries: { retry: false } } });
  return render(
    <ServicesProvider services={all as unknown as AppServices}>
      <QueryClientProvider client={queries}>
        <ProjectsScreen />
      </QueryClientProvider>
    </ServicesProvider>,
  );
}

const cards = () =>
  screen
    .getAllByRole('button', { name: /^(Open|Import cloud project) (?!project folder)/ })
    .map((card) => card.getAttribute('aria-label')?.split(' ').at(-1));
const route = () => NavigationStore.getState().route;

it('shows local projects in the chosen order, then what is only on the server in its own', async () => {
  projects.list.mockResolvedValue([
    project('Level10', '2026-01-01T00:00:00Z'),
    project('Level2', '2026-03-01T00:00:00Z', { remoteProjectId: 1 }),
    project('Zoo', '2026-02-01T00:00:00Z'),
  ]);
  projectImport.listRemoteProjects.mockResolvedValue([
    remote(1, 'Linked'),
    remote(2, 'Sky'),
    remote(3, 'Here', { alreadyImportedAs: 'prj_other' }),
    remote(4, 'Ash'),
  ]);
  const counted = gate<void>();
  countChannels = async (id) => {
    await counted.passed;
    return id === 'prj_Zoo' ? [1, 2] : [];
  };
  open();
  // Nobody waits for the channels to be counted.
  await waitFor(() => expect(cards()).toEqual(['Level2', 'Zoo', 'Level10', 'Sky', 'Ash']));

  const sortBy = async (order: string) => {
    await user.click(screen.getByRole('combobox', { name: 'Sort projects' }));
    await user.click(screen.getByRole('option', { name: order }));
  };
  await sortBy('Name (A–Z)');
  expect(cards()).toEqual(['Level2', 'Level10', 'Zoo', 'Sky', 'Ash']);
  await sortBy('Most WorkChannels');
  await act(async () => counted.open());
  await waitFor(() => expect(cards()).toEqual(['Zoo', 'Level2', 'Level10', 'Sky', 'Ash']));
});

it('keeps the cards in sight while everything is read again', async () => {
  const zoo = project('Zoo', '2026-02-01T00:00:00Z');
  projects.list.mockResolvedValueOnce([zoo]);
  projectImport.listRemoteProjects.mockResolvedValue([remote(2, 'Sky')]);
  open();
  await waitFor(() => expect(cards()).toEqual(['Zoo', 'Sky']));
  const read = gate<Project[]>();
  projects.list.mockReturnValue(read.passed);
  act(() => ProjectDataRevisionStore.getState().bump());
  expect(cards()).toEqual(['Zoo', 'Sky']);
  await act(async () => read.open([zoo, project('Ash', '2026-01-01T00:00:00Z')]));
  await waitFor(() => expect(cards()).toEqual(['Zoo', 'Ash', 'Sky']));
});

it('says that there is nothing only when there is nothing', async () => {
  const { unmount } = open({});
  expect(await screen.findByText('No projects yet')).toBeDefined();
  screen.getByRole('button', { name: '+ New Project' });
  expect(screen.queryByRole('button', { name: 'Import from web' })).toBeNull();
  unmount();

  projectImport.listRemoteProjects.mockResolvedValue([remote(2, 'Sky')]);
  open();
  await waitFor(() => expect(cards()).toEqual(['Sky']));
  expect(screen.queryByText('No projects yet')).toBeNull();
});

it('keeps the local projects in sight when the server fails, and asks again', async () => {
  projects.list.mockResolvedValue([project('Zoo', '2026-02-01T00:00:00Z')]);
  projectImport.listRemoteProjects.mockRejectedValue(new Error('No.'));
  open();
  const failure = await screen.findByRole('alert');
  expect(failure.textContent).toContain('Could not load cloud projects.');
  expect(cards()).toEqual(['Zoo']);
  projectImport.listRemoteProjects.mockResolvedValue([remote(2, 'Sky')]);
  await user.click(within(failure).getByRole('button', { name: 'Retry' }));
  await waitFor(() => expect(cards()).toEqual(['Zoo', 'Sky']));
  expect(screen.queryByRole('alert')).toBeNull();
});

it('cleans up after an interrupted import before it offers the project again', async () => {
  projectImport.listRemoteProjects.mockResolvedValueOnce([remote(2, 'Sky', { recoveryRequired: true })]);
  projectImport.listRemoteProjects.mockResolvedValue([remote(2, 'Sky')]);
  projectImport.retryCleanup.mockRejectedValue(new Error('Still there.'));
  open();
  const retry = await screen.findByRole('button', { name: /^Retry cleanup/ });
  expect(screen.queryByRole('button', { name: 'Import cloud project Sky' })).toBeNull();
  await user.click(retry);
  expect(await screen.findByRole('button', { name: 'Import cloud project Sky' })).toBeDefined();
  expect(projectImport.retryCleanup).toHaveBeenCalledExactlyOnceWith(2);
});

it('deletes a server project, or says why not', async () => {
  projectImport.listRemoteProjects.mockResolvedValueOnce([remote(2, 'Sky')]);
  projectConnection.deleteRemote.mockRejectedValueOnce(new Error('Disconnect the local project first.'));
  open();
  await user.click(await screen.findByRole('button', { name: 'Delete server project: Sky' }));
  const dialog = screen.getByRole('dialog');
  expect(dialog.textContent).toContain('Delete Sky from the server?');
  const confirm = () => user.click(within(dialog).getByRole('button', { name: 'Delete server project' }));
  await confirm();
  expect((await within(dialog).findByRole('alert')).textContent).toBe('Disconnect the local project first.');
  await confirm();
  await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull());
  await waitFor(() => expect(screen.queryByText('Sky')).toBeNull());
});

it('imports a server project into the folder that the user picks', async () => {
  projectImport.listRemoteProjects.mockResolvedValue([remote(2, 'Sky'), remote(3, 'Ash')]);
  scopedFs.selectDirectory.mockResolvedValueOnce(null).mockResolvedValue('/games');
  projectImport.importProject.mockRejectedValueOnce(new Error('This project is already being imported.'));
  projectImport.importProject.mockResolvedValueOnce({ project: project('Ash', '2026-02-01T00:00:00Z') });
  open();
  await user.click(await screen.findByRole('button', { name: 'Import cloud project Ash' }));
  const dialog = screen.getByRole('dialog');
  const row = await within(dialog).findByRole('button', { pressed: true });
  expect(row.textContent).toBe('Ash1 folder(s) · 5 channel(s)');

  const importIt = () => user.click(within(dialog).getByRole('button', { name: 'Import' }));
  await importIt();
  expect(row.getAttribute('aria-pressed')).toBe('true');
  expect(within(dialog).queryByRole('alert')).toBeNull();
  expect(projectImport.importProject).not.toHaveBeenCalled();
  await importIt();
  expect((await within(dialog).findByRole('alert')).textContent).toBe('This project is already being imported.');
  await importIt();
  await waitFor(() => expect(route()).toMatchObject({ name: 'project', projectId: 'prj_Ash' }));
  expect(projectImport.importProject).toHaveBeenLastCalledWith(3, '/games');
  expect(screen.queryByRole('dialog')).toBeNull();
});

it('opens a project that was imported meanwhile, and leads nobody away who has gone elsewhere', async () => {
  projectImport.listRemoteProjects
    .mockResolvedValueOnce([remote(2, 'Sky')])
    .mockResolvedValue([remote(2, 'Sky', { alreadyImportedAs: 'prj_Sky' })]);
  const { unmount } = open();
  const startImport = async () => {
    await user.click(await screen.findByRole('button', { name: 'Import cloud project Sky' }));
    await screen.findByRole('button', { pressed: true });
    await user.click(screen.getByRole('button', { name: 'Import' }));
  };
  await startImport();
  expect(route()).toMatchObject({ projectId: 'prj_Sky' });
  expect(scopedFs.selectDirectory).not.toHaveBeenCalled();
  unmount();

  act(() => NavigationStore.getState().goHome());
  projectImport.listRemoteProjects.mockResolvedValue([remote(2, 'Sky')]);
  const imported = gate<{ project: Project }>();
  scopedFs.selectDirectory.mockResolvedValue('/games');
  projectImport.importProject.mockReturnValue(imported.passed);
  const second = open();
  await startImport();
  second.unmount();
  await act(async () => imported.open({ project: project('Sky', '2026-02-01T00:00:00Z') }));
  expect(route().name).toBe('home');
});

it('offers the ways out for a project whose folder has gone', async () => {
  projects.list.mockResolvedValue([project('Sky', '2026-02-01T00:00:00Z'), project('Ash', '2026-01-01T00:00:00Z')]);
  const findObstacle = vi.fn(async (id: string) => (id === 'prj_Sky' ? 'folder-missing' : null));
  const removeFromList = vi.fn(async () => {});
  open({ openLocalProjectFolder, projectFolders: { findObstacle, removeFromList } });
  await screen.findByText('Folder not found');
  expect(projects.list).toHaveBeenCalledWith({ includeUnreachable: true });
  expect(cards()).toEqual(['Ash']);
  openLocalProjectFolder.mockRejectedValueOnce(new Error('No project here.'));
  await user.click(screen.getByRole('button', { name: 'Open project folder: Sky' }));
  expect((await screen.findByRole('alert')).textContent).toBe('No project here.');

  const remove = () => user.click(screen.getByRole('button', { name: 'Remove from the list: Sky' }));
  removeFromList.mockRejectedValueOnce(new Error('The disk is full.'));
  await remove();
  await waitFor(() => expect(screen.getByRole('alert').textContent).toBe('The disk is full.'));

  projects.list.mockResolvedValue([]);
  await remove();
  expect(removeFromList).toHaveBeenLastCalledWith('prj_Sky');
  await waitFor(() => expect(screen.queryByText('Folder not found')).toBeNull());
});
