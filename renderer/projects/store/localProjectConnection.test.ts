// @vitest-environment node
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { createLocalRepositories } from '../../boot/projects/createLocalRepositories';
import type { ApiClient } from '../../core/api/apiClient';
import { ApiError } from '../../core/api/apiError';
import { gate } from '../../core/testing/gate';
import { createFolder, type Folder, withFolderRemoteProject } from '../model/folder';
import { createProject, type Project, withRemoteProject } from '../model/project';
import { ProjectConnectionService } from './projectConnectionService';
import { TestDisk } from './testing/testDisk';

const RECORD = '/games/Sky/.quorvel/project.json';

let disk: TestDisk;
let app: ReturnType<typeof createLocalRepositories>;
let sky: Project;
let bosses: Folder;
let journal: string;

const isListed = async () => (await app.projects.list()).some(({ id }) => id === sky.id);

beforeEach(async () => {
  disk = new TestDisk();
  disk.picked = '/games';
  await disk.selectDirectory();
  app = createLocalRepositories(disk);
  const project = createProject({ name: 'Sky', storageMode: 'local', quorvelRootPath: '/games/Sky' });
  sky = await app.projects.save(withRemoteProject(project, 7, 'ann'));
  bosses = await app.folders.save(withFolderRemoteProject(createFolder({ projectId: sky.id, name: 'Bosses' }), 71));
  journal = `/mock/userData/quorvel.project-unlink-${sky.id}.json`;
});

describe('disconnecting', () => {
  it('changes the links only, also where a record says more than this version knows', async () => {
    await disk.writeTextFile(RECORD, JSON.stringify({ ...sky, cloudProjectId: 'c', later: { remoteProjectId: 1 } }));
    const broken = '/games/Sky/.quorvel/folders/fld_broken.json';
    await disk.writeTextFile(broken, '{"remoteProjectId":72}');
    await app.localProjectConnection.unlinkLocal(sky.id);
    const { remoteProjectId: _1, remoteAccountId: _2, ...unlinked } = sky;
    expect(disk.json(RECORD)).toEqual({ ...unlinked, later: { remoteProjectId: 1 } });
    const { remoteProjectId: _3, ...folder } = bosses;
    expect(disk.json(`/games/Sky/.quorvel/folders/${bosses.id}.json`)).toEqual(folder);
    expect(await disk.readTextFile(broken)).toBe('{"remoteProjectId":72}');
    expect(await disk.exists(journal)).toBe(false);
    expect(await isListed()).toBe(false);
    await expect(app.localProjectConnection.unlinkLocal(sky.id)).rejects.toThrow('Local project not found.');

    disk.picked = '/games/Sky';
    const reopened = await app.desktopProjectOps.openLocalProjectFolder();
    expect(reopened).toEqual(unlinked);
    expect(await app.projects.save(unlinked)).toEqual(unlinked);
  });

  it('puts everything back when it fails at any place', async () => {
    const before = disk.texts();
    for (let changes = 0; ; changes += 1) {
      disk.failAfter(changes);
      const failure = await app.localProjectConnection.unlinkLocal(sky.id).catch((reason: unknown) => reason);
      if (!failure) break;
      expect(failure).toMatchObject({ message: expect.stringContaining('The disk failed') });
      expect(disk.texts()).toEqual(before);
      expect(await app.projects.getById(sky.id)).toEqual(sky);
      expect(await app.folders.listByProject(sky.id)).toEqual([bosses]);
    }
    expect(await isListed()).toBe(false);
  });

  it('changes nothing on a disk that takes no writes, and keeps no project from the user', async () => {
    const before = disk.texts();
    const writeTextFile = disk.writeTextFile.bind(disk);
    let room = 1;
    vi.spyOn(disk, 'writeTextFile').mockImplementation(async (path, contents) => {
      if (path.startsWith('/games') && room-- <= 0) throw new Error('The disk is full');
      return writeTextFile(path, contents);
    });
    await expect(app.localProjectConnection.unlinkLocal(sky.id)).rejects.toThrow('The disk is full');
    expect(disk.texts()).toEqual(before);
    expect(await app.projects.getById(sky.id)).toEqual(sky);
    expect(await isListed()).toBe(true);
  });

  it('runs once at a time, and lets no save write the links back', async () => {
    const { passed, open } = gate();
    const readTextFile = disk.readTextFile.bind(disk);
    vi.spyOn(disk, 'readTextFile').mockImplementationOnce(async (path) => {
      await passed;
      return readTextFile(path);
    });
    const first = app.localProjectConnection.unlinkLocal(sky.id);
    await vi.waitFor(() => expect(disk.readTextFile).toHaveBeenCalled());
    await expect(app.localProjectConnection.unlinkLocal(sky.id)).rejects.toThrow('Unlink is still running.');
    const save = expect(app.projects.save(sky)).rejects.toThrow('The project is no longer in the list.');
    open();
    await first;
    await save;
    expect(disk.json(RECORD)).not.toHaveProperty('remoteProjectId');
  });

  it('needs readable records', async () => {
    await disk.writeTextFile(RECORD, '{');
    await expect(app.localProjectConnection.unlinkLocal(sky.id)).rejects.toThrow('Local project metadata not found.');
    expect(await isListed()).toBe(true);
  });
});

describe('an interrupted disconnect', () => {
  const leave = (changes: object = {}) =>
    disk.writeTextFile(
      journal,
      JSON.stringify({
        projectId: sky.id,
        rootPath: '/games/Sky',
        files: [{ path: RECORD, original: JSON.stringify({ ...sky, name: 'Original' }) }],
        ...changes,
      }),
    );

  it('is undone before any project is read or changed', async () => {
    for (const act of [
      () => app.projects.list(),
      () => app.projects.getById(sky.id),
      () => app.projects.save({ ...sky, id: 'prj_other', quorvelRootPath: '/games/Other' }),
      () => app.projects.delete('prj_other'),
    ]) {
      await leave();
      await act();
      expect(disk.json(RECORD)).toMatchObject({ name: 'Original' });
      expect(await disk.exists(journal)).toBe(false);
    }
  });

  it.each([
    ['Unlink journal mismatch.', { projectId: 'prj_other' }],
    ['Unlink journal contains an invalid path.', { files: [{ path: '/games/Skyline', original: '' }] }],
    ['Unlink journal contains an invalid path.', { files: [{ path: '/games/Sky/../notes.txt', original: '' }] }],
    ['Unlink journal root mismatch.', { rootPath: '/games/Moon', files: [] }],
    ['The record of an interrupted operation is damaged.', { files: null }],
  ])('keeps people from its own project only when its journal is wrong: %s', async (message, changes) => {
    const moon = await app.projects.save(
      createProject({ name: 'Moon', storageMode: 'local', quorvelRootPath: '/games/Moon' }),
    );
    await leave(changes);
    const before = disk.texts();
    expect(await app.projects.list()).toEqual([moon]);
    expect(await app.projects.getById(sky.id)).toBeNull();
    await expect(app.projects.save(sky)).rejects.toThrow(message);
    await expect(app.projects.delete(sky.id)).rejects.toThrow(message);
    expect(disk.texts()).toEqual(before);
    expect(await app.projectFolders.findObstacle(sky.id)).toBe('disconnect-unsettled');
    expect(await app.projectFolders.findObstacle(moon.id)).toBeNull();

    // Opening the folder again settles it.
    disk.picked = '/games/Sky';
    await app.desktopProjectOps.openLocalProjectFolder();
    expect(await app.projects.getById(sky.id)).toEqual(sky);
    await leave(changes);
    await app.projectFolders.removeFromList(sky.id);
    expect(await app.projects.list({ includeUnreachable: true })).toEqual([moon]);
    expect(await disk.exists(journal)).toBe(false);
  });

  it('is undone once its disk takes writes again', async () => {
    await leave();
    const isFull = vi.spyOn(disk, 'writeTextFile').mockRejectedValue(new Error('The disk is full'));
    expect(await isListed()).toBe(false);
    disk.picked = '/games/Sky';
    await expect(app.desktopProjectOps.openLocalProjectFolder()).rejects.toThrow('The disk is full');
    isFull.mockRestore();
    expect(await app.projects.getById(sky.id)).toMatchObject({ name: 'Original' });
  });

  it('is over when a power cut has emptied its journal', async () => {
    for (const text of ['', '\0\0\0']) {
      await disk.writeTextFile(journal, text);
      expect(await isListed()).toBe(true);
      expect(await disk.exists(journal)).toBe(false);
    }
  });

  it('waits for its disk without keeping the other projects from the user', async () => {
    const moon = createProject({ name: 'Moon', storageMode: 'local', quorvelRootPath: '/games/Moon' });
    await app.projects.save(moon);
    await leave();
    disk.restart();
    disk.unplugged = '/games/Sky';
    app = createLocalRepositories(disk);
    expect(await app.projects.list()).toEqual([moon]);
    disk.unplugged = null;
    expect(await app.projects.getById(sky.id)).toMatchObject({ name: 'Original' });

    // The folder has moved instead.
    await leave();
    await disk.selectDirectory();
    await disk.rename('/games/Sky', '/games/Away');
    disk.picked = '/games/Away';
    await app.desktopProjectOps.openLocalProjectFolder();
    expect(await app.projects.list()).toMatchObject([{ quorvelRootPath: '/games/Away' }, { id: moon.id }]);
  });
});

describe('deleting a project from the server', () => {
  const requests = vi.fn<ApiClient['delete']>(async () => {});
  const onProjectsChanged = vi.fn();
  const service = (api: ApiClient | null = { delete: requests } as Partial<ApiClient> as ApiClient) =>
    new ProjectConnectionService({
      connection: app.localProjectConnection,
      projects: app.projects,
      imports: app.projectImportTransaction,
      api,
      onProjectsChanged,
    });

  it('waits until nothing here needs it', async () => {
    await expect(service(null).deleteRemote(7)).rejects.toThrow('Server connection is unavailable.');
    await expect(service().deleteRemote(7)).rejects.toThrow(
      'Disconnect the local project before deleting it from the server.',
    );
    await disk.rename('/games/Sky', '/games/Away');
    await expect(service().deleteRemote(7)).rejects.toThrow('Disconnect the local project');
    await disk.rename('/games/Away', '/games/Sky');
    await service().unlinkLocal(sky.id);
    expect(onProjectsChanged).toHaveBeenCalledTimes(1);

    await disk.writeTextFile('/mock/userData/quorvel.project-import-7.json', '{}');
    await expect(service().deleteRemote(7)).rejects.toThrow(
      'Resolve the project import before deleting it from the server.',
    );
    await disk.delete('/mock/userData/quorvel.project-import-7.json');
    expect(requests).not.toHaveBeenCalled();

    await service().deleteRemote(7);
    expect(requests).toHaveBeenCalledExactlyOnceWith('/ai-workspace/projects/7', undefined);
    expect(onProjectsChanged).toHaveBeenCalledTimes(2);
    requests.mockRejectedValueOnce(new Error('offline'));
    await expect(service().deleteRemote(7)).rejects.toThrow('offline');
    expect(onProjectsChanged).toHaveBeenCalledTimes(2);
    requests.mockRejectedValueOnce(new ApiError('There is no such project.', 404));
    await service().deleteRemote(7);
    expect(onProjectsChanged).toHaveBeenCalledTimes(3);
  });
});
