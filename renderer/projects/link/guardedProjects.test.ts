// @vitest-environment node
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { startLinkedApp } from '../../boot/testing/startLinkedApp';
import { SessionStore } from '../../core/sessionStore';
import { gate } from '../../core/testing/gate';
import { type Project, withPluginBinding, withProjectDetails, withRemoteProject } from '../model/project';
import { changeProject } from '../model/projectChanges';
import { ProjectRemoteAccessError } from '../model/remoteAccess';

/**
 * A key of `app.server.answers`, and what `app.server.requests` shows for each question about the
 * account's projects.
 */
const TREE = 'GET /ai-workspace/projects';
/**
 * Has no `remoteAccountId`: spread on its own it makes a link without an owner, which the guard
 * may claim.
 */
const LINKS = { remoteProjectId: 7, pluginBindings: { 'sound.bgm': { remoteWorkspaceId: 70 } } };

let app: Awaited<ReturnType<typeof startLinkedApp>>;

/**
 * Reads past the guard, so the tests can compare what is stored with what the account gets to see.
 */
const storedRecord = (project: Project) => app.stored.projects.getById(project.id);

beforeEach(async () => {
  // The app starts with `ann` signed in; tests that never call `signIn` count on that.
  app = await startLinkedApp();
});

describe('a linked project', () => {
  // The first row is full access, so nothing is hidden. The last two have no owner: id 7 stays
  // unverified because the server confirms nothing, and a project with only a `cloudProjectId` has
  // no id to look for.
  it.each<[access: string | undefined, account: string | null, links: Partial<Project>]>([
    [undefined, 'ann', { ...LINKS, remoteAccountId: 'ann' }],
    ['other-account', 'ben', { ...LINKS, remoteAccountId: 'ann' }],
    ['signed-out', null, { ...LINKS, remoteAccountId: 'ann' }],
    ['unverified', 'ann', LINKS],
    ['unverified', 'ann', { cloudProjectId: 'old' }],
  ])('reads with the access %s', async (access, account, links) => {
    const project = await app.addStored('Sky', links);
    const channel = await app.addStoredChannel(project, { remoteWorkspaceId: 71, remotePluginKey: 'KEY' });
    app.signIn(account);

    const { cloudProjectId: _1, remoteProjectId: _2, ...rest } = project;
    // The owner stays in the record even when its links are hidden. The strict comparison also
    // demands that the hidden ids are absent, not merely undefined.
    const expected = access ? { ...rest, pluginBindings: {}, remoteConnectionAccess: access } : project;
    expect(await app.projects.getById(project.id)).toStrictEqual(expected);
    expect(await app.projects.list()).toStrictEqual([expected]);
    const { remoteWorkspaceId: _3, remotePluginKey: _4, ...unlinked } = channel;
    // Channels follow their project: with any `access` value the project shows no
    // `remoteProjectId`, and so the channel loses both link fields.
    expect(await app.workChannels.listByProject(project.id)).toStrictEqual([access ? unlinked : channel]);
    expect(await app.workChannels.getById(channel.id)).toStrictEqual(access ? unlinked : channel);
    // Hiding happens in the returned copy; reading has changed nothing on disk.
    expect(await storedRecord(project)).toEqual(project);
  });

  it('keeps its links when a record that was read without them is saved', async () => {
    const project = await app.addStored('Sky', { ...LINKS, remoteAccountId: 'ann' });
    const channel = await app.addStoredChannel(project, { remoteWorkspaceId: 71, remotePluginKey: 'KEY' });
    app.signIn('ben');
    // This copy has no `remoteProjectId` and empty bindings. Saving it makes the guard put back
    // the stored links first, so a new name alone counts as no change to them.
    const seen = (await app.projects.getById(project.id)) as Project;
    const renamed = await app.projects.save(withProjectDetails(seen, { name: 'Moon' }));
    expect(renamed).toMatchObject({ name: 'Moon', remoteConnectionAccess: 'other-account' });
    // Each differs from the stored links: 99 against 70 for the same plugin, a binding where none
    // is stored, and project 8 against 7.
    for (const changed of [
      withPluginBinding(seen, 'sound.bgm', { remoteWorkspaceId: 99 }),
      withPluginBinding(seen, 'sound.sfx', { remoteWorkspaceId: 99 }),
      withRemoteProject(seen, 8, 'ben'),
    ]) {
      await expect(app.projects.save(changed)).rejects.toThrow(ProjectRemoteAccessError);
    }
    expect(await storedRecord(project)).toMatchObject({ ...LINKS, name: 'Moon', remoteAccountId: 'ann' });

    // Just started: nobody has listed the channels yet.
    const { workChannels, stored } = app.restart();
    // The first save lacks the link and gets the stored one back. The second carries the stored 71
    // and passes, though the project's links are hidden. The third has 99 and is refused.
    await workChannels.save({ ...channel, name: 'Battle', remoteWorkspaceId: undefined, remotePluginKey: undefined });
    await workChannels.save({ ...channel, name: 'Boss' });
    await expect(workChannels.save({ ...channel, remoteWorkspaceId: 99 })).rejects.toThrow(ProjectRemoteAccessError);
    expect(await stored.workChannels.listByProject(project.id)).toMatchObject([
      { name: 'Boss', remoteWorkspaceId: 71, remotePluginKey: 'KEY' },
    ]);
  });

  it('belongs to the account that links it', async () => {
    const project = await app.addStored('Sky');
    // An ownerless link in a record being saved gets the id of whoever is signed in.
    expect(await app.projects.save({ ...project, ...LINKS })).toMatchObject({ ...LINKS, remoteAccountId: 'ann' });

    const other = await app.addStored('Moon');
    await expect(app.projects.save({ ...other, ...LINKS, remoteAccountId: 'ben' })).rejects.toThrow(
      ProjectRemoteAccessError,
    );
    // Not awaited on purpose: `save` takes its session snapshot at the call, while `ann` is signed
    // in. The switch comes before the queued work gets to assign an owner, so the link goes to
    // neither account.
    const late = app.projects.save({ ...other, ...LINKS });
    app.signIn('ben');
    await expect(late).rejects.toThrow(ProjectRemoteAccessError);
    app.signIn(null);
    await expect(app.projects.save({ ...other, ...LINKS })).rejects.toThrow(ProjectRemoteAccessError);
    expect(await storedRecord(other)).toEqual(other);
  });

  it('shows no link of a channel that it has no link for', async () => {
    const project = await app.addStored('Sky');
    await app.addStoredChannel(project, { remoteWorkspaceId: 71 });
    // The project has no links of its own, so only a look at its channels reveals the 71. It is
    // marked as unverified and otherwise returned as it is.
    expect(await app.projects.getById(project.id)).toEqual({ ...project, remoteConnectionAccess: 'unverified' });
    // Thousands of channels would have to be read for a list that doesn't show it.
    const reads = vi.spyOn(app.disk, 'listDir');
    expect(await app.restart().projects.list()).toEqual([project]);
    // A single directory was listed, the one of the app's data, so no channel folder was opened.
    expect(reads.mock.calls.flat()).toEqual([await app.disk.appDataDir()]);
    // The project has no `remoteProjectId`, which is enough to hide the channel's link.
    expect((await app.workChannels.listAtProjectRoot(project.id))[0]).not.toHaveProperty('remoteWorkspaceId');
  });
});

describe('a link without an owner', () => {
  it('goes to the account that has the project on the server, asking once for each sign-in', async () => {
    // Project 7 lies two levels down, and some nodes lack a name or children: the ids must be
    // gathered from the whole tree, whatever fields are left out.
    const nested = {
      id: 1,
      projects: [
        { id: 2, projects: [{ id: 7 }] },
        { id: 8, name: null },
      ],
    };
    app.server.answers[TREE] = () => ({ projects: [nested] });
    const sky = await app.addStored('Sky', LINKS);
    const moon = await app.addStored('Moon', { remoteProjectId: 8 });
    expect(await app.projects.list()).toMatchObject([{ ...LINKS, remoteAccountId: 'ann' }, { remoteProjectId: 8 }]);
    expect(await storedRecord(sky)).toMatchObject({ remoteAccountId: 'ann' });
    expect(await storedRecord(moon)).toMatchObject({ remoteAccountId: 'ann' });
    await app.addStored('Star', { remoteProjectId: 1 });
    await app.projects.list();
    // Both claims of the first list shared one request, and the later list with a third project
    // used the same answer.
    expect(app.server.requests).toEqual([[TREE]]);
    app.signIn('ben');
    expect(await app.projects.getById(sky.id)).toMatchObject({ remoteConnectionAccess: 'other-account' });
  });

  it('is one that the account wrote under another id', async () => {
    const project = await app.addStored('Sky', { ...LINKS, remoteAccountId: 'ann@example.com' });
    const access = async () => (await app.projects.getById(project.id))?.remoteConnectionAccess;
    expect(await access()).toBe('other-account');
    // Makes the address another id of `ann`. Before this the owner counts as a stranger;
    // afterwards the link can be claimed, but still needs the server's word. The claim then
    // replaces the old id with `ann`.
    SessionStore.getState().setAccount('ann', 'ann@example.com');
    expect(await access()).toBe('unverified');
    app.server.answers[TREE] = () => ({ projects: [{ id: 7 }] });
    expect(await access()).toBeUndefined();
    expect(await storedRecord(project)).toMatchObject({ ...LINKS, remoteAccountId: 'ann' });
  });

  it('stays unverified until the server knows the project', async () => {
    const project = await app.addStored('Sky', LINKS);
    const access = async () => (await app.projects.getById(project.id))?.remoteConnectionAccess;
    expect(await access()).toBe('unverified');
    // A failing request ends as unverified instead of rejecting the read. It isn't remembered
    // either, so the next read asks again and can claim.
    app.server.answers[TREE] = () => 500;
    expect(await access()).toBe('unverified');
    expect(await storedRecord(project)).toEqual(project);
    app.server.answers[TREE] = () => ({ projects: [{ id: 7 }] });
    expect(await access()).toBeUndefined();
  });

  it('keeps nobody from the project while the server is silent, and is claimed when it answers', async () => {
    // The fake clock moves on by itself in steps of 100 ms, so timers fire while the test merely
    // awaits the reads.
    vi.useFakeTimers({ shouldAdvanceTime: true, advanceTimeDelta: 100 });
    const project = await app.addStored('Sky', LINKS);
    const { passed, open } = gate<object>();
    app.server.answers[TREE] = () => passed;
    expect(await app.projects.getById(project.id)).toMatchObject({ remoteConnectionAccess: 'unverified' });
    expect(await app.projects.list()).toMatchObject([{ remoteConnectionAccess: 'unverified' }]);
    expect(app.onProjectsChanged).not.toHaveBeenCalled();
    open({ projects: [{ id: 7 }] });
    // Two reads came back unverified before the answer, yet the late claim is announced once.
    await vi.waitFor(() => expect(app.onProjectsChanged).toHaveBeenCalledTimes(1));
    expect(await app.projects.getById(project.id)).toMatchObject({ ...LINKS, remoteAccountId: 'ann' });
    expect(app.server.requests).toEqual([[TREE]]);
    vi.useRealTimers();
  });

  it('goes to nobody when the account changes meanwhile', async () => {
    const project = await app.addStored('Sky', LINKS);
    const { passed, open } = gate<object>();
    app.server.answers[TREE] = () => passed;
    const read = app.projects.getById(project.id);
    // Waits until the question is out, so that the switch falls between `ann`'s request and its
    // answer.
    await expect.poll(() => app.server.requests).toHaveLength(1);
    app.signIn('ben');
    open({ projects: [{ id: 7 }] });
    expect(await read).toMatchObject({ remoteConnectionAccess: 'unverified' });
    expect(await storedRecord(project)).toEqual(project);
    // The tree of `ben` lacks project 7. Were the answer for `ann` used for him, this read would
    // claim the project.
    app.server.answers[TREE] = () => ({ projects: [] });
    expect(await app.projects.getById(project.id)).toMatchObject({ remoteConnectionAccess: 'unverified' });
  });

  it('is claimed without undoing what is saved at the same time', async () => {
    app.server.answers[TREE] = () => ({ projects: [{ id: 7 }] });
    const project = await app.addStored('Sky', LINKS);
    // All four work on one record at once. A claim reads the record again in its turn and adds
    // just the owner; saving the copy that `list` read earlier could undo the new name or
    // description.
    await Promise.all([
      app.projects.list(),
      app.projects.getById(project.id),
      app.projects.save({ ...project, name: 'Moon' }),
      changeProject(app.projects, project.id, (stored) => withProjectDetails(stored, { description: 'Up' })),
    ]);
    expect(await storedRecord(project)).toMatchObject({
      ...LINKS,
      name: 'Moon',
      description: 'Up',
      remoteAccountId: 'ann',
    });
  });
});
