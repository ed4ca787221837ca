import { act, render, screen, waitFor } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { beforeEach, expect, it, vi } from 'vitest';
import { NavigationStore } from '../../../core/routes/navigationStore';
import { type AppServices, ServicesProvider } from '../../../core/services';
import { memoryUnsavedWork } from '../../../withoutHost/memoryUnsavedWork';
import { ProjectDangerDialogStore } from '../../model/dialogStores';
import { createProject, type Project } from '../../model/project';
import { ProjectDataRevisionStore } from '../../model/revisionStores';
import { ProjectDangerDialog } from './ProjectDangerDialog';

const sky = createProject({ name: 'Sky', storageMode: 'local', quorvelRootPath: '/games/Sky' });
const projects = { getById: async () => sky, delete: vi.fn() };
const projectConnection = { unlinkLocal: vi.fn() };
const revision = () => ProjectDataRevisionStore.getState().revision;

beforeEach(() => {
  vi.resetAllMocks();
  ProjectDangerDialogStore.getState().close();
  NavigationStore.getState().openProject(sky.id, 'settings');
});

async function open(
  mode: 'unlink' | 'delete',
  project: Project = sky,
  services: object = { projects, projectConnection, unsavedWork: memoryUnsavedWork() },
) {
  render(
    <ServicesProvider services={services as AppServices}>
      <ProjectDangerDialog />
    </ServicesProvider>,
  );
  act(() => ProjectDangerDialogStore.getState().open(mode, project));
  return screen.findByRole('dialog');
}

const confirm = (name: string) => userEvent.setup().click(screen.getByRole('button', { name }));

it.each([
  ['delete', 'Delete local files', () => projects.delete],
  ['unlink', 'Disconnect local project', () => projectConnection.unlinkLocal],
] as const)('can %s a project, after a failure too, and leaves its screen', async (mode, label, operation) => {
  operation().mockRejectedValueOnce(new Error('In use.'));
  const before = revision();
  await open(mode);
  await confirm(label);
  expect((await screen.findByRole('alert')).textContent).toBe('In use.');
  expect(revision()).toBe(before);
  expect(NavigationStore.getState().route.name).toBe('project');

  await confirm(label);
  await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull());
  expect(operation()).toHaveBeenLastCalledWith(sky.id);
  expect(revision()).toBe(before + 1);
  expect(NavigationStore.getState().route.name).toBe('home');
});

it('warns of the folder only when the application made it', async () => {
  const dialog = await open('delete');
  expect(dialog.querySelector('code')?.textContent).toBe('/games/Sky');
  act(() => ProjectDangerDialogStore.getState().open('delete', { ...sky, id: 'prj_2', managedRoot: false }));
  await waitFor(() => expect(screen.getByRole('dialog').querySelector('code')).toBeNull());
});

it('stays on the screen of another project', async () => {
  NavigationStore.getState().openProject('prj_other');
  await open('delete');
  await confirm('Delete local files');
  await waitFor(() => expect(ProjectDangerDialogStore.getState().mode).toBeNull());
  expect(NavigationStore.getState().route).toMatchObject({ projectId: 'prj_other' });
});

it('says when nothing can be disconnected', async () => {
  await open('unlink', sky, { projects });
  await confirm('Disconnect local project');
  expect((await screen.findByRole('alert')).textContent).toBe('Local connection is unavailable.');
});
