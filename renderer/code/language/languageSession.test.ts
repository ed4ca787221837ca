/*
 * Runs LanguageSession against a small language server and a fake host service. `answerFor`
 * decides what the host answers, and texts are opened in a folder that lives in memory. The
 * outcome is read from the session's state, from the order of host calls in `calls`, and from the
 * messages that the server received. Finding and connecting are asynchronous, so their results are
 * waited for, while an expectation without a wait checks what has to hold at once.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { LanguageServerStartResult } from '../../../shared/bridge';
import { gate } from '../../core/testing/gate';
import { MemoryExplorerFileSystem } from '../../withoutHost/memoryExplorerFileSystem';
import { folderOfTexts } from '../testing/folderOfTexts';
import { SmallLanguageServer } from '../testing/smallLanguageServer';
import { LanguageSession } from './languageSession';

// Vitest hoists this above the imports, so code that loads the editor gets an empty API instead.
vi.mock('../editor/loadEditor', () => ({ loadEditorApi: async () => ({}) }));

type Answer = Partial<LanguageServerStartResult>;

let server: SmallLanguageServer;
/**
 * Host calls in the order they were made. The array is emptied in place, since it is a constant
 * that the fake service writes to.
 */
const calls: string[] = [];
/** What the host has running for a file. */
let answerFor: (file: string | undefined) => Answer | Promise<Answer>;
// The project root lies below the opened folder `/game`, so a text can be in the folder and still
// belong to no project. `server.url` is read at the time of the answer.
beforeEach(async () => {
  vi.stubGlobal('quorvelDesktop', { isDesktopShell: true });
  server = await SmallLanguageServer.start();
  calls.length = 0;
  answerFor = () => ({ started: true, websocketUrl: server.url, serverId: 'gdscript', projectRoot: '/game/inner' });
});
afterEach(() => {
  server.close();
  vi.unstubAllGlobals();
});

/**
 * Names are relative to `/game`, and each file contains its own name. Writing doesn't open
 * anything: a test calls `open` in the order it needs, as the last one opened becomes the active
 * file.
 */
async function openFolder(...names: string[]) {
  const fs = new MemoryExplorerFileSystem('/game');
  const texts = folderOfTexts(fs);
  for (const name of names) await fs.writeFile(`/game/${name}`, name);
  return { texts, open: (name: string) => texts.open({ id: `/game/${name}`, name }) };
}

/**
 * The session is already started on return. `end` is the cleanup that `start` gave back, and
 * `state` reads afresh on each call.
 */
function sessionOf(texts = folderOfTexts(), { onDisk = true, prepareRoot = async () => {} } = {}) {
  const session = new LanguageSession({
    onDisk,
    texts,
    prepareRoot,
    place: { projectId: 'p', pluginType: 'code.godot', rootPath: '/game' },
    languageServer: {
      // Logged before the answer is awaited, so a slow answer can't change the order in `calls`.
      startSession: async ({ activeFilePath }) => {
        calls.push(`start ${activeFilePath}`);
        return (await answerFor(activeFilePath)) as LanguageServerStartResult;
      },
      stopSession: async () => void calls.push('stop'),
      status: () => Promise.reject(new Error('not asked for')),
    },
  });
  return { session, state: () => session.state.getState(), end: session.start() };
}

/**
 * The URIs of one kind of notification, in order of arrival. `told('didOpen')` skips `initialize`,
 * for example, because an empty array adds nothing in `flatMap`.
 */
const told = (name: string) =>
  server.received.flatMap(([method, params]) =>
    method === `textDocument/${name}` ? (params as { textDocument: { uri: string } }).textDocument.uri : [],
  );

it('tells the server of the texts of its project, and of what is typed in them', async () => {
  const { texts, open } = await openFolder('inner/a.gd', 'inner/a.cs', 'b.gd', 'inner/C.GD');
  // Of these three only `inner/a.gd` passes the filter: `b.gd` is outside `/game/inner/` and
  // `a.cs` has the ending of another language. `C.GD` passes later, as paths are compared in lower
  // case but sent as they are.
  for (const name of ['b.gd', 'inner/a.cs', 'inner/a.gd']) await open(name);
  const { state } = sessionOf(texts);
  expect(state().ready).toBe(false);
  await vi.waitFor(() => expect(state()).toMatchObject({ ready: true, degraded: false }));
  await open('inner/C.GD');
  await vi.waitFor(() => expect(told('didOpen')).toEqual(['file:///game/inner/a.gd', 'file:///game/inner/C.GD']));

  const diagnostics = [{ range: { start: { line: 0, character: 0 }, end: { line: 0, character: 1 } }, message: 'no' }];
  server.notify('textDocument/publishDiagnostics', { uri: 'file:///game/inner/a.gd', diagnostics });
  await vi.waitFor(() => expect(state().diagnostics).toHaveLength(1));
  texts.change('/game/inner/C.GD', 'typed');
  await vi.waitFor(() => expect(told('didChange')).toEqual(['file:///game/inner/C.GD']));
  texts.close(['/game/inner/a.gd']);
  await vi.waitFor(() => expect(told('didClose')).toEqual(['file:///game/inner/a.gd']));
  expect(state().diagnostics).toEqual([]);
});

it('keeps its server until a file of another project is active, or the workbench is left', async () => {
  const other = await SmallLanguageServer.start();
  const { texts, open } = await openFolder('inner/a.gd', 'README.md', 'other/b.gd');
  await open('inner/a.gd');
  const { state, end } = sessionOf(texts);
  await vi.waitFor(() => expect(state().ready).toBe(true));

  // Keeps the earlier function, because the new one would otherwise call itself through the
  // variable.
  const same = answerFor;
  answerFor = (file) => (file?.endsWith('.md') ? { started: false, reason: 'unsupported-language' } : same(file));
  for (const name of ['README.md', 'inner/a.gd']) await open(name);
  texts.activate(null);
  // The four are the stop at the start, then the starts for `a.gd`, `README.md` and `a.gd` again.
  // Activating null asks for nothing. The refusal for the `.md` file and the repeated url both
  // leave the connection alone, hence a single `didOpen`.
  await vi.waitFor(() => expect(calls).toHaveLength(4));
  expect(told('didOpen')).toHaveLength(1);

  answerFor = () => ({ started: true, websocketUrl: other.url, serverId: 'gdscript', projectRoot: '/game/other' });
  await open('other/b.gd');
  await vi.waitFor(() => expect(other.received.map(([method]) => method)).toContain('textDocument/didOpen'));
  await vi.waitFor(() => expect(state().ready).toBe(true));
  // The only stop so far is the one at the start: moving to another url drops the old client
  // without stopping the host's session.
  expect(calls.lastIndexOf('stop')).toBe(0);
  end();
  // No wait is needed, since the cleanup reaches `stopSession` before its first await.
  expect(calls.at(-1)).toBe('stop');
  other.close();
});

it('ends the start of an engine that would undo what is saved in its project file', async () => {
  const { texts, open } = await openFolder('inner/a.gd');
  await open('inner/a.gd');
  const { session, state } = sessionOf(texts);
  await vi.waitFor(() => expect(state().ready).toBe(true));
  const begun = Date.now();
  // A minute before `begun` is earlier than the recorded start, so the start counts as unfinished:
  // stop, write, start again. A time after that start, as in the second write, lets the write go
  // straight through.
  await session.writeProjectFile(begun - 60_000, async () => void calls.push('write'));
  await vi.waitFor(() => expect(state().ready).toBe(true));
  const start = 'start /game/inner/a.gd';
  expect(calls).toEqual(['stop', start, 'stop', 'write', start]);
  // The engine has written it, and leaves it alone from now on.
  await session.writeProjectFile(Date.now() + 1, async () => void calls.push('write'));
  expect(calls.slice(4)).toEqual([start, 'write']);
});

it('finds a server again when the last one has gone', async () => {
  const { texts, open } = await openFolder('inner/a.gd', 'inner/b.gd');
  await open('inner/a.gd');
  const { state } = sessionOf(texts);
  await vi.waitFor(() => expect(state().ready).toBe(true));
  server.drop();
  await vi.waitFor(() => expect(state().error).toBe('Language server connection closed.'));
  expect(state().degraded).toBe(true);
  await open('inner/b.gd');
  // `ready` alone would prove nothing here, because the failed state is ready too. Only `degraded:
  // false` shows that a new client has connected.
  await vi.waitFor(() => expect(state()).toMatchObject({ ready: true, degraded: false }));
});

it('starts nothing for a workbench that has been left', async () => {
  const preparing = gate();
  const { end, state } = sessionOf(undefined, { prepareRoot: () => preparing.passed });
  // Runs before the stop made by `start` has been awaited. When that stop is over, the session is
  // no longer open and doesn't search, which leaves two stops and no start.
  end();
  preparing.open();
  await vi.waitFor(() => expect(calls).toEqual(['stop', 'stop']));
  expect(state().ready).toBe(false);
});

// Without `degraded` or `error` an answer becomes a notice, chosen by its reason or by
// `no-project` if there is none. Otherwise it is a failure, with a general message where the host
// gives none.
it.each([
  [{ started: false, reason: 'unsupported-language' }, { notice: expect.stringMatching(/^No language server is/) }],
  [{ started: false }, { notice: expect.stringMatching(/^Open a source file to detect/) }],
  [
    { started: false, degraded: true },
    { degraded: true, error: 'Language server failed to start.' },
  ],
  [
    { started: false, degraded: true, error: 'No Godot' },
    { degraded: true, error: 'No Godot' },
  ],
] as const)('says why there is no server: %j', async (answer, expected) => {
  answerFor = () => answer;
  const { state } = sessionOf();
  await vi.waitFor(() => expect(state()).toMatchObject({ ready: true, ...expected }));
});

it('asks the host only about a folder that is there', async () => {
  const missing = sessionOf(undefined, {
    prepareRoot: () => Promise.reject(new Error('Working directory not available: /game')),
  });
  await vi.waitFor(() => expect(missing.state().error).toBe('Working directory not available: /game'));
  // Without a folder on disk `start` sets the state synchronously, so it can be read at once.
  expect(sessionOf(undefined, { onDisk: false }).state().error).toMatch(/^Diagnostics need a local project folder/);
  vi.stubGlobal('quorvelDesktop', undefined);
  expect(sessionOf(undefined, { onDisk: false }).state()).toMatchObject({ ready: true, degraded: false });
  // The rejected `prepareRoot` ended the search before `startSession`, and the other two sessions
  // never searched. Stops are left out because the first session makes one as it starts.
  expect(calls.filter((call) => call !== 'stop')).toEqual([]);
});
