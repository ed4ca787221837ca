import { beforeEach, describe, expect, it, vi } from 'vitest';
import { startLinkedApp } from '../../../boot/testing/startLinkedApp';
import { memoryUnsavedWork } from '../../../withoutHost/memoryUnsavedWork';
import { ProjectCoverStore } from '../../covers/projectCoverStore';
import type { Project } from '../../model/project';
import { loadUploadedCovers } from '../../model/projectCovers';
import {
  createProjectAndLink,
  deleteLocalProject,
  type NewProjectInput,
  ProjectServerCreationError,
  setProjectCoverImage,
  updateProjectDetails,
  updateProjectSettings,
} from './projectOperations';

const POST = 'POST /ai-workspace/projects';
const PATCH = 'PATCH /ai-workspace/projects/7';

const input: NewProjectInput = {
  name: ' Sky ',
  description: '',
  coverKey: 'cover_tide',
  storageMode: 'local',
  quorvelRootPath: '/games/Sky',
  autoSaveResults: false,
  installedPluginCategories: [],
};

let app: Awaited<ReturnType<typeof startLinkedApp>>;
let services: Parameters<typeof deleteLocalProject>[0] & Parameters<typeof createProjectAndLink>[0];

beforeEach(async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  localStorage.clear();
  app = await startLinkedApp();
  services = {
    projects: app.projects,
    projectSync: app.sync,
    projectCovers: new ProjectCoverStore(),
    unsavedWork: memoryUnsavedWork(),
  };
});

const requests = () => app.server.requests.filter(([request]) => request === POST || request === PATCH);

describe('creating a project', () => {
  it('makes its folder and its server project', async () => {
    const project = await createProjectAndLink(services, input);
    expect(project).toMatchObject({ name: 'Sky', remoteProjectId: 7, settings: { autoSaveResults: false } });
    expect(app.disk.json('/games/Sky/.quorvel/project.json')).toMatchObject({ id: project.id, remoteProjectId: 7 });
    expect(requests()).toEqual([[POST, { name: 'Sky' }]]);
  });

  it('leaves nothing behind when the server fails', async () => {
    await app.disk.writeTextFile('/games/notes.txt', 'mine');
    app.server.answers[POST] = () => 500;
    await expect(createProjectAndLink(services, input)).rejects.toThrow(ProjectServerCreationError);
    expect(app.disk.below('/games')).toEqual({ 'notes.txt': 'mine' });
    expect(await app.projects.list()).toEqual([]);
  });

  it('says so when the folder can not be removed again', async () => {
    app.server.answers[POST] = () => 500;
    vi.spyOn(app.disk, 'delete').mockRejectedValue(new Error('In use.'));
    await expect(createProjectAndLink(services, input)).rejects.toMatchObject({
      message: 'Project creation failed and its local draft could not be cleaned up.',
      errors: [expect.any(ProjectServerCreationError), new Error('In use.')],
    });
  });

  it.each([
    [{ name: ' ' }, 'Project name is required.'],
    [{ quorvelRootPath: ' ' }, 'A local project requires an QUORVEL folder location.'],
  ])('refuses %j', async (given, message) => {
    await expect(createProjectAndLink(services, { ...input, ...given })).rejects.toThrow(message);
    expect(app.disk.below('/games')).toEqual({});
  });

  it('works without a server', async () => {
    const project = await createProjectAndLink({ projects: services.projects }, input);
    expect(project).toMatchObject({ name: 'Sky', syncState: 'unlinked' });
  });
});

describe('changing a project', () => {
  let sky: Project;
  const rename = (name: string) => updateProjectDetails(services, { projectId: sky.id, name });
  const stored = () => app.disk.json('/games/Sky/.quorvel/project.json');

  beforeEach(async () => {
    sky = await createProjectAndLink(services, input);
    app.server.requests.length = 0;
  });

  it('tells the server about a new name only', async () => {
    expect(await rename(' Sky ')).toMatchObject({ remoteSynced: true });
    expect(requests()).toEqual([]);
    expect(await rename(' Moon ')).toMatchObject({ project: { name: 'Moon' }, remoteSynced: true });
    expect(requests()).toEqual([[PATCH, { name: 'Moon', description: null }]]);
    await expect(rename(' ')).rejects.toThrow('Project name cannot be empty.');
  });

  it('keeps a change that the server did not take', async () => {
    app.server.answers[PATCH] = () => 500;
    expect(await rename('Moon')).toMatchObject({ remoteSynced: false });
    expect(stored()).toMatchObject({ name: 'Moon' });
  });

  it("keeps another account's link out of it", async () => {
    app.signIn('bob');
    expect(await rename('Moon')).toMatchObject({ project: { remoteConnectionAccess: 'other-account' } });
    expect(requests()).toEqual([]);
    expect(stored()).toMatchObject({ name: 'Moon', remoteProjectId: 7, remoteAccountId: 'ann' });
  });

  it('loses neither of two changes made at once', async () => {
    await Promise.all([
      rename('Moon'),
      updateProjectSettings(services, { projectId: sky.id, settings: { autoSaveResults: true } }),
    ]);
    expect(stored()).toMatchObject({ name: 'Moon', settings: { autoSaveResults: true } });
  });

  it('replaces the cover by a fitting one only, and removes it after the project', async () => {
    const setCover = (type: string) =>
      setProjectCoverImage(services, { projectId: sky.id, file: new File(['x'], 'cover', { type }) });
    const first = await setCover('image/png');
    await expect(setCover('text/plain')).rejects.toThrow('Cover must be an image file');
    expect([...loadUploadedCovers().keys()]).toEqual([first.coverImageId]);
    const { coverImageId } = await setCover('image/gif');
    expect([...loadUploadedCovers().keys()]).toEqual([coverImageId]);

    const deletion = () => deleteLocalProject(services, { projectId: sky.id });
    vi.spyOn(app.disk, 'delete').mockRejectedValueOnce(new Error('In use.'));
    await expect(deletion()).rejects.toThrow('In use.');
    expect(loadUploadedCovers().size).toBe(1);
    await deletion();
    expect(loadUploadedCovers().size).toBe(0);
    await expect(deletion()).rejects.toThrow('Project not found.');
  });
});
