import { render, screen, waitFor } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { startLinkedApp } from '../../../boot/testing/startLinkedApp';
import { type AppServices, ServicesProvider } from '../../../core/services';
import { ProjectDangerDialogStore } from '../../model/dialogStores';
import type { Project } from '../../model/project';
import { ProjectDataRevisionStore } from '../../model/revisionStores';
import { ProjectSettingsScreen } from './ProjectSettingsScreen';

const BEHIND = 'Saved on this device, but not on the server. Check the connection and retry.';
const PATCH = 'PATCH /ai-workspace/projects/7';

// The sync tells the console of every refusal.
beforeEach(() => void vi.spyOn(console, 'warn').mockImplementation(() => {}));
afterEach(() => void vi.restoreAllMocks());

async function openSettings() {
  const app = await startLinkedApp();
  app.server.answers['GET /ai-workspace/projects'] = () => ({ projects: [{ id: 7 }] });
  const project = await app.addStored('Sky', { remoteProjectId: 7, remoteAccountId: 'ann' });
  const services = { ...app, projectSync: app.sync, projectConnection: {} };
  // The record given to the screen stays the earlier one, as it does while the project is read again.
  const page = (given: Project) => (
    <ServicesProvider services={services as unknown as AppServices}>
      <ProjectSettingsScreen project={given} />
    </ServicesProvider>
  );
  const { unmount, rerender } = render(page(project));
  const latest = async () => (await app.stored.projects.getById(project.id)) ?? project;
  const user = userEvent.setup();
  return {
    ...app,
    readAgain: async () => rerender(page(await latest())),
    comeBack: async () => {
      unmount();
      render(page(await latest()));
    },
    user,
    project,
    name: screen.getByRole('textbox', { name: 'Project name' }),
    save: () => user.click(screen.getByRole('button', { name: 'Save' })),
    saved: () => app.stored.projects.getById(project.id),
    patches: () => app.server.requests.filter(([request]) => request === PATCH).map(([, body]) => body),
  };
}

it('keeps a change that the server refuses, and sends it again until the server has it', async () => {
  const { server, user, name, save, saved, patches, comeBack } = await openSettings();
  server.answers[PATCH] = () => 500;
  await user.clear(name);
  await user.type(name, ' Sky II ');
  await save();
  await screen.findByText(BEHIND);
  expect((await saved())?.name).toBe('Sky II');

  await comeBack();
  await screen.findByText(BEHIND);
  await save();
  await waitFor(() => expect(patches()).toHaveLength(2));
  await screen.findByText(BEHIND);

  server.answers[PATCH] = () => ({});
  await user.click(screen.getByRole('button', { name: 'Retry server sync' }));
  await waitFor(() => expect(screen.queryByText(BEHIND)).toBeNull());
  expect(patches()).toEqual(Array(3).fill(expect.objectContaining({ name: 'Sky II' })));

  await save();
  expect(patches()).toHaveLength(3);
  expect(screen.queryByText('Saved.')).toBeNull();
});

it('leaves alone what was changed on another computer meanwhile', async () => {
  const { user, name, save, saved, stored, readAgain, comeBack, project } = await openSettings();
  await stored.projects.save({ ...project, description: 'Theirs' });
  for (const longerName of ['Sky!', 'Sky!!']) {
    await user.type(name, '!');
    await save();
    await waitFor(async () => expect(await saved()).toMatchObject({ name: longerName, description: 'Theirs' }));
    await readAgain();
  }

  await user.click(screen.getByRole('checkbox'));
  await stored.projects.save({ ...project, name: 'Their name' });
  await comeBack();
  expect(screen.getByRole<HTMLInputElement>('textbox', { name: 'Project name' }).value).toBe('Their name');
});

it('stores how results are saved without asking the server', async () => {
  const { user, save, saved, server } = await openSettings();
  const { revision } = ProjectDataRevisionStore.getState();
  await user.click(screen.getByRole('checkbox', { name: 'Automatically save results' }));
  await save();
  await waitFor(async () => expect((await saved())?.settings.autoSaveResults).toBe(false));
  await waitFor(() => expect(ProjectDataRevisionStore.getState().revision).toBe(revision + 1));
  expect(server.requests.filter(([request]) => request !== 'GET /ai-workspace/projects')).toEqual([]);
});

it('still sends a new name when something else could not be saved beside it', async () => {
  const { server, user, name, save, saved, patches, projects } = await openSettings();
  server.answers[PATCH] = () => 500;
  await user.type(name, '!');
  await user.click(screen.getByRole('checkbox'));
  const store = projects.save.bind(projects);
  const saving = vi.spyOn(projects, 'save').mockImplementation(async (project) => {
    if (!project.settings.autoSaveResults) throw new Error('Disk full.');
    return store(project);
  });
  await save();
  await screen.findByText('Disk full.');
  expect((await saved())?.name).toBe('Sky!');

  saving.mockRestore();
  server.answers[PATCH] = () => ({});
  await save();
  await waitFor(async () => expect((await saved())?.settings.autoSaveResults).toBe(false));
  expect(patches()).toHaveLength(2);
  await waitFor(() => expect(screen.queryByRole('alert')).toBeNull());
});

it('keeps what was changed for whoever leaves and comes back, until it is saved', async () => {
  const { user, name, comeBack, save } = await openSettings();
  await user.click(screen.getByRole('checkbox'));
  await user.type(name, ' of glass');
  await comeBack();
  expect(screen.getByRole<HTMLInputElement>('checkbox').checked).toBe(false);
  const field = screen.getByRole<HTMLInputElement>('textbox', { name: 'Project name' });
  expect(field.value).toBe('Sky of glass');
  await save();
  expect((await screen.findByText('Saved.')).closest('[role="status"]')).not.toBeNull();
  await user.type(field, '!');
  expect(screen.queryByText('Saved.')).toBeNull();
});

it('says why a blank name is not saved', async () => {
  const { user, name, saved } = await openSettings();
  await user.clear(name);
  await user.type(name, '  {Enter}');
  expect((await screen.findByRole('alert')).textContent).toBe('Invalid project details.');
  expect(screen.getByRole<HTMLButtonElement>('button', { name: 'Save' }).disabled).toBe(true);
  expect((await saved())?.name).toBe('Sky');
});

it.each([
  ['Disconnect local project', 'unlink'],
  ['Delete', 'delete'],
])('asks before it does what "%s" says', async (label, mode) => {
  const { user, project } = await openSettings();
  await user.click(screen.getByRole('button', { name: label }));
  expect(ProjectDangerDialogStore.getState()).toMatchObject({ mode, project });
});
