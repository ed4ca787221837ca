import { render, screen, waitFor } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { beforeEach, expect, it, vi } from 'vitest';
import { startLinkedApp } from '../../../boot/testing/startLinkedApp';
import { NavigationStore } from '../../../core/routes/navigationStore';
import { type AppServices, ServicesProvider } from '../../../core/services';
import { gate } from '../../../core/testing/gate';
import { ProjectCoverStore } from '../../covers/projectCoverStore';
import { NewProjectDialogStore, PluginStartStore } from '../../model/dialogStores';
import { loadUploadedCovers } from '../../model/projectCovers';
import { NewProjectDialog } from './NewProjectDialog';

const POST = 'POST /ai-workspace/projects';

let app: Awaited<ReturnType<typeof startLinkedApp>>;
let user: ReturnType<typeof userEvent.setup>;

beforeEach(async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  localStorage.clear();
  // jsdom has no object addresses.
  URL.createObjectURL = () => 'blob:cover';
  URL.revokeObjectURL = vi.fn();
  NavigationStore.setState({ route: { name: 'projects' } });
  NewProjectDialogStore.getState().open();
  app = await startLinkedApp();
  user = userEvent.setup();
});

async function show(localProjects = true) {
  const services = {
    projects: app.projects,
    projectSync: app.sync,
    projectCovers: new ProjectCoverStore(),
    scopedFs: app.disk,
    capabilities: { localProjects, cloudProjects: false },
  } as unknown as AppServices;
  render(
    <ServicesProvider services={services}>
      <NewProjectDialog />
    </ServicesProvider>,
  );
  await screen.findByRole('dialog', { name: 'New Project' });
}

const button = (name: RegExp | string) => screen.getByRole<HTMLButtonElement>('button', { name });
const nameField = () => screen.getByLabelText('Project name');
const browse = () => user.click(button('Browse…'));
const create = () => user.click(button('Create Project'));
const chooseCover = (contents: string, type: string) => {
  const input = document.querySelector<HTMLInputElement>('input[type=file]');
  // Whatever the chooser's filter lets through.
  return userEvent.setup({ applyAccept: false }).upload(input!, new File([contents], 'cover', { type }));
};
const creations = () => app.server.requests.filter(([request]) => request === POST);
const openedProject = async () => {
  await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull());
  const [project] = await app.projects.list();
  expect(NavigationStore.getState().route).toMatchObject({ name: 'project', projectId: project?.id });
  return project;
};

it('creates the project in a free folder that is named after it, and opens it', async () => {
  await app.disk.writeTextFile('/games/SkyForge/mine.txt', 'mine');
  await show();
  await user.type(nameField(), 'Sky:Forge?');
  expect(button('Create Project').disabled).toBe(true);
  await browse();
  expect(screen.getByLabelText<HTMLInputElement>('Location').value).toBe('/games');
  await create();
  const project = await openedProject();
  expect(app.disk.json('/games/SkyForge (2)/.quorvel/project.json')).toMatchObject({
    id: project?.id,
    name: 'Sky:Forge?',
    coverKey: 'cover_aurora',
    managedRoot: true,
    remoteProjectId: 7,
  });
  expect(creations()).toEqual([[POST, { name: 'Sky:Forge?' }]]);
  expect(app.disk.texts()['/games/SkyForge/mine.txt']).toBe('mine');
});

it.each([
  ['named before', ['Sky', 'browse', ' 2'], '/games/Sky'],
  ['chosen before', ['browse', 'Sky', ' 2'], '/games/Sky 2'],
  ['without a single fitting character', ['???', 'browse'], '/games/untitled'],
])('names the folder of a project %s', async (_, steps, folder) => {
  await show();
  for (const step of steps) await (step === 'browse' ? browse() : user.type(nameField(), step));
  await create();
  expect(await openedProject()).toMatchObject({ quorvelRootPath: folder });
});

it('keeps everything that was typed when the server fails, and creates the project with the next try', async () => {
  const answer = app.server.answers[POST]!;
  app.server.answers[POST] = () => 500;
  await show();
  await user.type(nameField(), 'Sky');
  await browse();
  await create();
  expect(await screen.findByText('Could not create the project on the server. Please try again.')).toBeTruthy();
  expect(app.disk.below('/games')).toEqual({});
  expect(await app.projects.list()).toEqual([]);
  app.server.answers[POST] = answer;
  await create();
  expect(await openedProject()).toMatchObject({ name: 'Sky', quorvelRootPath: '/games/Sky' });
});

it('waits for the server, and can not be closed meanwhile', async () => {
  const { passed, open } = gate<object>();
  app.server.answers[POST] = () => passed;
  await show();
  await user.type(nameField(), 'Sky');
  await browse();
  await create();
  expect(button('Cancel').disabled).toBe(true);
  await user.keyboard('{Escape}');
  screen.getByRole('dialog');
  open({ id: 7, name: 'Sky', createdAt: '', updatedAt: '' });
  await openedProject();
});

it('checks the cover first, and never creates the project twice for it', async () => {
  await show();
  await user.type(nameField(), 'Sky');
  await browse();
  await chooseCover('x', 'image/bmp');
  await create();
  expect(await screen.findByText('Cover must be PNG, JPEG, WebP, or GIF.')).toBeTruthy();
  expect(creations()).toEqual([]);

  await chooseCover('x', 'image/png');
  vi.spyOn(Storage.prototype, 'setItem').mockImplementationOnce(() => {
    throw new Error('No room.');
  });
  await create();
  expect(await screen.findByText('No room.')).toBeTruthy();
  await user.click(button('Cover cover_tide'));
  expect(screen.queryByRole('alert')).toBeNull();
  await chooseCover('x', 'image/png');
  await user.click(button('Open Sky'));
  const project = await openedProject();
  expect(project?.coverKey).toBe('cover_tide');
  expect([...loadUploadedCovers().keys()]).toEqual([project?.coverImageId]);
  expect(creations()).toHaveLength(1);
});

it('drops the uploaded cover for a gradient', async () => {
  await show(false);
  const tide = () => button('Cover cover_tide');
  await user.click(tide());
  await chooseCover('x', 'image/png');
  expect(tide().getAttribute('aria-pressed')).toBe('false');
  await user.click(button('Remove image'));
  expect(tide().getAttribute('aria-pressed')).toBe('true');
  expect(URL.revokeObjectURL).toHaveBeenCalledWith('blob:cover');
  await chooseCover('x', 'image/png');
  await user.click(tide());
  expect(screen.queryByRole('button', { name: 'Remove image' })).toBeNull();
});

it('starts the plugin that the project is for, unless the dialog is cancelled', async () => {
  const startPlugin = () => {
    PluginStartStore.getState().open('sound.bgm');
    PluginStartStore.getState().requestProjectCreation();
  };
  startPlugin();
  await show();
  await user.click(button('Cancel'));
  expect(PluginStartStore.getState().pluginType).toBeNull();

  startPlugin();
  NewProjectDialogStore.getState().open();
  await user.type(await screen.findByLabelText('Project name'), 'Sky');
  await browse();
  await create();
  await openedProject();
  expect(NavigationStore.getState().route).toMatchObject({ pluginType: 'sound.bgm', workspaceTab: 'sound' });
});

it('asks for no folder where projects have none', async () => {
  const save = vi.spyOn(app.projects, 'save').mockImplementation(async (project) => project);
  await show(false);
  expect(screen.queryByLabelText('Location')).toBeNull();
  await user.type(nameField(), 'Sky');
  await create();
  expect(save).toHaveBeenCalledWith(
    expect.objectContaining({ storageMode: 'cloud', settings: { autoSaveResults: true, extra: {} } }),
  );
});
