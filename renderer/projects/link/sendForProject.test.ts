// @vitest-environment node
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { startLinkedApp } from '../../boot/testing/startLinkedApp';
import { ApiError } from '../../core/api/apiError';
import { sendForProject } from './sendForProject';

/**
 * Routes as the test server names them, both as keys of its `answers` and as the first entry of a
 * logged request.
 */
const LIST = 'GET /ai-workspace/projects';
const CREATE = 'POST /ai-workspace/projects';
/**
 * The link each project here starts with, made for the account 'ann'. The binding and the
 * channel's workspace id are there so that a test can see whether they go or stay.
 */
const links = {
  remoteProjectId: 5,
  remoteAccountId: 'ann',
  pluginBindings: { 'sound.bgm': { remoteWorkspaceId: 50 } },
};
/**
 * The status decides what follows: `sendForProject` asks for a new link on 404 only.
 */
const refused = (status: number) => new ApiError('There is no such project.', status);

let app: Awaited<ReturnType<typeof startLinkedApp>>;

beforeEach(async () => {
  app = await startLinkedApp();
});

/** A project whose side on the server answers as told, and what was sent for it. */
async function linkedProject(answer: (remoteProjectId: number | null) => string) {
  const project = await app.addStored('Sky', links);
  await app.addStoredChannel(project, { remoteWorkspaceId: 51, remotePluginKey: 'KEY' });
  // An answer that throws inside the async function becomes a rejected promise, as a failed
  // request would.
  const send = vi.fn(async (remoteProjectId: number | null) => answer(remoteProjectId));
  // Reads the stores afresh at each call, so readings before and after a sending can be compared.
  const read = async () => ({
    project: await app.stored.projects.getById(project.id),
    channel: (await app.stored.workChannels.listByProject(project.id))[0],
  });
  return { id: project.id, send, read };
}

/**
 * `knownOnly(7)` refuses 5 with a 404 and takes 7.
 */
const knownOnly = (id: number) => (remoteProjectId: number | null) => {
  if (remoteProjectId !== id) throw refused(404);
  return 'taken';
};

describe('a project that was deleted on the server', () => {
  it('is linked anew, once for all who notice, without its old channels', async () => {
    const { id, send, read } = await linkedProject(knownOnly(7));
    // Both start before either is awaited, so both are refused with 5 and both ask for a new link.
    const sendings = [sendForProject(app.sync, id, send), sendForProject(app.sync, id, send)];
    expect(await Promise.all(sendings)).toEqual(['taken', 'taken']);
    // This one had been sent before the others were done.
    expect(await app.sync.linkAnew(id, 5)).toBe(7);
    expect(send.mock.calls).toEqual([[5], [5], [7], [7]]);
    // Three calls of `linkAnew` led to one listing and one creation.
    expect(app.server.requests).toEqual([[LIST], [CREATE, { name: 'Sky' }]]);
    const { project, channel } = await read();
    expect(project).toMatchObject({ remoteProjectId: 7, remoteAccountId: 'ann', pluginBindings: {} });
    expect(channel).toMatchObject({ name: 'Themes' });
    expect(channel).not.toHaveProperty('remoteWorkspaceId');
    expect(await sendForProject(app.sync, id, send)).toBe('taken');
  });

  it('is sent for twice at most', async () => {
    // The new id 7 is refused as well. That second sending happens in the catch block, so its
    // failure goes straight to the caller.
    const { id, send } = await linkedProject(() => {
      throw refused(404);
    });
    await expect(sendForProject(app.sync, id, send)).rejects.toThrow('There is no such project.');
    expect(send.mock.calls).toEqual([[5], [7]]);
  });
});

describe('nothing is sent again, and every link stays,', () => {
  const gone = () => {
    throw refused(404);
  };

  // Each row has a name, what `send` does and what the list answers. In the first, project 5 lies
  // beneath project 1, so nested projects have to count as well.
  it.each<[string, () => never, () => unknown]>([
    ['when the account still has the project', gone, () => ({ projects: [{ id: 1, projects: [{ id: 5 }] }] })],
    ['when the list of projects fails', gone, () => 500],
    [
      'when the account leaves meanwhile',
      gone,
      () => {
        // The list lacks the project, but by the time it arrives the sign-in that asked for it is
        // over.
        app.signIn('ben');
        return { projects: [] };
      },
    ],
    [
      'when the request may have been taken',
      () => {
        // A 502 leaves open whether the request got through, so `sendForProject` rethrows it
        // without asking for a new link.
        throw refused(502);
      },
      () => ({ projects: [] }),
    ],
  ])('%s', async (_, answer, list) => {
    vi.spyOn(console, 'warn').mockImplementation(() => {});
    const { id, send, read } = await linkedProject(answer);
    const before = await read();
    app.server.answers[LIST] = list;
    await expect(sendForProject(app.sync, id, send)).rejects.toThrow();
    expect(send).toHaveBeenCalledTimes(1);
    // Each request is a list of route and body; flattening them lets the route be looked for by
    // itself.
    expect(app.server.requests.flat()).not.toContain(CREATE);
    expect(await read()).toEqual(before);
  });

  it("when the project is another account's", async () => {
    const { id, send, read } = await linkedProject(gone);
    const before = await read();
    app.signIn('ben');
    // `ensureProjectLinked` throws ahead of the try block, so `send` isn't reached.
    await expect(sendForProject(app.sync, id, send)).rejects.toThrow('server connection is unavailable');
    await expect(app.sync.linkAnew(id, 5)).rejects.toThrow('server connection is unavailable');
    expect(send).not.toHaveBeenCalled();
    expect(app.server.requests).toEqual([]);
    expect(await read()).toEqual(before);
  });
});
