// @vitest-environment node
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { startLinkedApp } from '../../boot/testing/startLinkedApp';
import { gate } from '../../core/testing/gate';
import { createFolder } from '../model/folder';
import { withProjectDetails } from '../model/project';
import { changeProject } from '../model/projectChanges';
import { ProjectRemoteAccessError } from '../model/remoteAccess';
import {
  linkChannelWorkspace,
  readPluginBinding,
  remoteParentIdForChannel,
  savePluginBindingWorkspace,
} from './remoteWorkspaces';

const CREATE = 'POST /ai-workspace/projects';
const UPDATE = 'PATCH /ai-workspace/projects/7';
const created = { id: 7, name: '', createdAt: '', updatedAt: '' };

let app: Awaited<ReturnType<typeof startLinkedApp>>;

const rename = (id: string, name: string) =>
  changeProject(app.projects, id, (project) => withProjectDetails(project, { name }));

beforeEach(async () => {
  app = await startLinkedApp();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
});

describe('linking', () => {
  it('creates one server project, however many ask', async () => {
    const { id } = await app.addStored('Sky');
    expect(await Promise.all([app.sync.ensureProjectLinked(id), app.sync.ensureProjectLinked(id)])).toEqual([7, 7]);
    expect(await app.sync.ensureProjectLinked(id)).toBe(7);
    expect(app.server.requests).toEqual([[CREATE, { name: 'Sky' }]]);
    expect(await app.projects.getById(id)).toMatchObject({ remoteProjectId: 7, remoteAccountId: 'ann' });
    expect(app.onProjectsChanged).toHaveBeenCalledTimes(1);
    expect(await app.sync.ensureProjectLinked('prj_unknown')).toBeNull();
  });

  it('takes a change along that was made meanwhile', async () => {
    const { id } = await app.addStored('Sky', { description: 'Up' });
    const { passed, open } = gate<object>();
    app.server.answers[CREATE] = () => passed;
    const link = app.sync.ensureProjectLinked(id);
    await expect.poll(() => app.server.requests).toEqual([[CREATE, { name: 'Sky', description: 'Up' }]]);
    await rename(id, 'Moon');
    open(created);
    expect(await link).toBe(7);
    await expect.poll(() => app.server.requests[1]).toEqual([UPDATE, { name: 'Moon', description: 'Up' }]);
    expect(await app.projects.getById(id)).toMatchObject({ name: 'Moon', remoteProjectId: 7 });
  });

  it('gives null when the server refuses, and may be tried again', async () => {
    const { id } = await app.addStored('Sky');
    for (const answer of [500, { ...created, id: 0 }]) {
      app.server.answers[CREATE] = () => answer;
      expect(await app.sync.ensureProjectLinked(id)).toBeNull();
      expect(console.warn).toHaveBeenLastCalledWith('Project sync failed (non-fatal).', expect.any(Error));
    }
    app.server.answers[CREATE] = () => created;
    expect(await app.sync.ensureProjectLinked(id)).toBe(7);
  });

  it('is for the account that began it only', async () => {
    const project = await app.addStored('Sky');
    app.server.answers[CREATE] = () => {
      app.signIn('ben');
      return created;
    };
    await expect(app.sync.ensureProjectLinked(project.id)).rejects.toThrow(ProjectRemoteAccessError);
    expect(await app.projects.getById(project.id)).toEqual(project);
    expect(app.server.requests).toHaveLength(1);
    app.signIn(null);
    await expect(app.sync.ensureProjectLinked(project.id)).rejects.toThrow(ProjectRemoteAccessError);
    expect(app.server.requests).toHaveLength(1);
  });
});

describe('sending the details', () => {
  it('links the project first where needed, and sends what is stored when its turn comes', async () => {
    const { id } = await app.addStored('Sky');
    const updates = [app.sync.syncRemoteProjectDetails(id), rename(id, 'Moon')] as const;
    await Promise.all(updates);
    expect(await app.sync.syncRemoteProjectDetails(id)).toBe(true);
    expect(app.server.requests[0]).toMatchObject([CREATE, {}]);
    expect(app.server.requests.at(-1)).toEqual([UPDATE, { name: 'Moon', description: null }]);
  });

  it('tells when the server did not take them', async () => {
    const { id } = await app.addStored('Sky');
    app.server.answers[CREATE] = () => 500;
    expect(await app.sync.syncRemoteProjectDetails(id)).toBe(false);
    app.server.answers[CREATE] = () => created;
    app.server.answers[UPDATE] = () => 503;
    expect(await app.sync.syncRemoteProjectDetails(id)).toBe(false);
    app.server.answers[UPDATE] = () => ({});
    const [first, second] = [app.sync.syncRemoteProjectDetails(id), app.sync.syncRemoteProjectDetails(id)];
    expect(await first).toBe(true);
    app.signIn('ben');
    expect(await second).toBe(false);
  });

  it('links a project anew that was deleted on the server, and keeps its history', async () => {
    const { id } = await app.addStored('Sky');
    await app.sync.ensureProjectLinked(id);
    await rename(id, 'Moon');
    app.keepHistory.mockClear();
    app.server.answers[UPDATE] = () => 404;
    app.server.answers['GET /ai-workspace/projects'] = () => ({ projects: [] });
    app.server.answers[CREATE] = () => ({ ...created, id: 8 });
    expect(await app.sync.syncRemoteProjectDetails(id)).toBe(true);
    expect(await app.projects.getById(id)).toMatchObject({ name: 'Moon', remoteProjectId: 8 });
    expect(app.keepHistory).toHaveBeenCalledExactlyOnceWith(id);
  });

  it("leaves another account's project on the server alone, and the account finds its links again", async () => {
    const { id } = await app.addStored('Sky');
    await app.sync.ensureProjectLinked(id);
    const context = { projectId: id, pluginType: 'sound.bgm' };
    await savePluginBindingWorkspace(app.projects, context, 70, app.onProjectsChanged);
    app.server.requests.length = 0;

    app.signIn('ben');
    expect(await rename(id, 'Moon')).toMatchObject({ name: 'Moon', remoteConnectionAccess: 'other-account' });
    expect(await app.sync.syncRemoteProjectDetails(id)).toBe(false);
    await expect(readPluginBinding(app.projects, context)).rejects.toThrow(ProjectRemoteAccessError);
    await expect(savePluginBindingWorkspace(app.projects, context, 99, app.onProjectsChanged)).rejects.toThrow(
      ProjectRemoteAccessError,
    );
    expect(app.server.requests).toEqual([]);

    app.signIn('ann');
    expect(await app.projects.getById(id)).toMatchObject({ name: 'Moon', remoteProjectId: 7 });
    expect(await readPluginBinding(app.projects, context)).toEqual({ remoteWorkspaceId: 70 });
  });
});

describe('work channels on the server', () => {
  it('are tied to plugins and channels here, once', async () => {
    const project = await app.addStored('Sky', {
      remoteProjectId: 7,
      remoteAccountId: 'ann',
      pluginBindings: { 'sound.bgm': { remoteWorkspaceId: 70, remotePluginKey: 'KEY' } },
    });
    const channel = await app.addStoredChannel(project);
    const context = { projectId: project.id, pluginType: 'sound.bgm' };
    for (const _ of [1, 2]) {
      await savePluginBindingWorkspace(app.projects, context, 71, app.onProjectsChanged);
      expect(app.onProjectsChanged).toHaveBeenCalledTimes(1);
    }
    expect(await readPluginBinding(app.projects, context)).toEqual({ remoteWorkspaceId: 71 });

    expect(await remoteParentIdForChannel(channel, app.sync)).toBe(7);
    await app.workChannels.save({ ...channel, name: 'Battle' });
    // With the stale record, from before the rename.
    for (const _ of [1, 2]) {
      await linkChannelWorkspace(app.workChannels, channel, 72, app.sync, app.onProjectsChanged);
      expect(app.onProjectsChanged).toHaveBeenCalledTimes(2);
    }
    const [linked] = await app.workChannels.listByProject(project.id);
    expect(linked).toMatchObject({ name: 'Battle', remoteWorkspaceId: 72 });
    expect(await remoteParentIdForChannel(linked, app.sync)).toBeUndefined();
    await expect.poll(() => app.server.requests).toEqual([['PUT /ai-workspace/work-channels/72', { name: 'Battle' }]]);
    app.signIn(null);
    await expect(app.sync.renameRemoteChannel(channel, 'Boss')).rejects.toThrow(ProjectRemoteAccessError);
  });

  it.each([
    [500, ['POST']],
    [404, ['POST', 'PUT', 'PATCH']],
    [405, ['POST', 'PUT', 'PATCH']],
  ])('are moved in the way that the server knows (%i)', async (status, methods) => {
    const project = await app.addStored('Sky', { remoteProjectId: 7, remoteAccountId: 'ann' });
    const folder = await app.stored.folders.save(createFolder({ projectId: project.id, name: 'Bosses' }));
    const channel = await app.addStoredChannel(project, { remoteWorkspaceId: 71, folderId: folder.id });
    const path = '/ai-workspace/work-channels/71/move';
    for (const method of ['POST', 'PUT']) app.server.answers[`${method} ${path}`] = () => status;
    await app.sync.moveRemoteChannel(channel);
    expect(app.server.requests).toEqual(methods.map((method) => [`${method} ${path}`, { projectId: 7 }]));
    expect(await app.sync.remoteParentIdFor({ ...channel, folderId: 'fld_elsewhere' })).toBeUndefined();
  });
});
