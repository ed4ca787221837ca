/*
 * Renders the hook with a mocked host service and a small language server, and checks what it
 * returns as the active file changes, the connection drops or the workbench is left. The order of
 * starts and stops in `calls` matters as much as the result, because it shows which choices
 * reached the host.
 */
import { act, renderHook, waitFor } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { LanguageServerStartResult } from '../../../shared/bridge';
import { type AppServices, ServicesProvider } from '../../core/services';
import { gate } from '../../core/testing/gate';
import { SmallLanguageServer } from '../testing/smallLanguageServer';
import { useLanguageServerSession } from './useLanguageServerSession';

vi.mock('../editor/loadEditor', () => ({ loadEditorApi: async () => ({}) }));

let server: SmallLanguageServer;
const calls: string[] = [];
const languageServer = {
  startSession: vi.fn<(session: { activeFilePath?: string }) => Promise<Partial<LanguageServerStartResult>>>(),
  stopSession: async () => void calls.push('stop'),
};
// `mockReset` also clears the call count and any answer set by the test before, so counts such as
// `toHaveBeenCalledTimes(1)` concern one test only.
beforeEach(async () => {
  vi.stubGlobal('quorvelDesktop', { isDesktopShell: true });
  server = await SmallLanguageServer.start();
  calls.length = 0;
  languageServer.startSession.mockReset().mockImplementation(async ({ activeFilePath }) => {
    calls.push(`start ${activeFilePath}`);
    return { started: true, websocketUrl: server.url, serverId: 'gdscript', projectRoot: '/game/inner' };
  });
});
afterEach(() => {
  server.close();
  vi.unstubAllGlobals();
});

/**
 * Defined once, so that each render passes the same function.
 */
const prepare = async () => {};
const useSession = (root: string, file: string | null, prepareRoot = prepare) =>
  useLanguageServerSession({ projectId: 'p' }, 'code.godot', root, prepareRoot, file);
/**
 * Only `file` can change through `rerender`; the root and `prepareRoot` stay as they were given
 * here. The cast allows a provider with just the one service that is needed.
 */
const start = (root = '/game', file: string | null = '/game/inner/a.gd', prepareRoot = prepare) =>
  renderHook((props: { file: string | null }) => useSession(root, props.file, prepareRoot), {
    initialProps: { file },
    wrapper: ({ children }) => (
      <ServicesProvider services={{ languageServer } as unknown as AppServices}>{children}</ServicesProvider>
    ),
  });
/**
 * Counts over all connections to this server, so a file that is opened again after a reconnect
 * appears twice.
 */
const opened = () =>
  server.received.flatMap(([method, params]) =>
    method === 'textDocument/didOpen' ? (params as { textDocument: { uri: string } }).textDocument.uri : [],
  );

it('serves the open files of its project, one server after the other', async () => {
  const { result, rerender, unmount } = start();
  act(() => {
    result.current.notifyDidOpen('/game/inner/a.gd', 'a');
    result.current.notifyDidOpen('/game/inner/a.cs', 'no GDScript');
    result.current.notifyDidOpen('/game/b.gd', 'of no project');
  });
  expect(result.current.ready).toBe(false);
  await waitFor(() => expect(result.current).toMatchObject({ ready: true, degraded: false }));
  act(() => result.current.notifyDidOpen('/game/inner/C.GD', 'c'));
  await waitFor(() => expect(opened()).toEqual(['file:///game/inner/a.gd', 'file:///game/inner/C.GD']));

  const diagnostics = [{ range: { start: { line: 0, character: 0 }, end: { line: 0, character: 1 } }, message: 'no' }];
  server.notify('textDocument/publishDiagnostics', { uri: 'file:///game/inner/a.gd', diagnostics });
  await waitFor(() => expect(result.current.diagnostics).toHaveLength(1));

  // The diagnostics have to be gone right after the render, without a wait. The next render
  // follows at once, so the choice of `b.gd` is overtaken.
  rerender({ file: '/game/b.gd' });
  expect(result.current.diagnostics).toEqual([]);
  rerender({ file: '/game/inner/C.GD' });
  // Two from the first connection and two from the second, which has to be told of `a.gd` and
  // `C.GD` again.
  await waitFor(() => expect(opened()).toHaveLength(4));
  // The choice that was overtaken never started a server.
  expect(calls).toEqual(['start /game/inner/a.gd', 'stop', 'stop', 'start /game/inner/C.GD']);

  server.drop();
  await waitFor(() => expect(result.current.error).toBe('Language server connection closed.'));
  expect(result.current.degraded).toBe(true);
  act(() => result.current.retry());
  await waitFor(() => expect(result.current).toMatchObject({ ready: true, degraded: false }));
  unmount();
  // Waited for, as the stop may come after the unmount has returned.
  await waitFor(() => expect(calls.at(-1)).toBe('stop'));
});

// The first start is held at the gate while its workbench is left and a second one opens. The
// expected order is the late start, its stop, and only then the second start, so that the stop
// can't end the newer session.
it('starts only after the stop of a workbench that was left', async () => {
  const starting = gate();
  languageServer.startSession.mockImplementationOnce(async () => {
    await starting.passed;
    calls.push('late start');
    return { started: false };
  });
  const first = start();
  // Unmounting before this call would leave no start under way to test.
  await waitFor(() => expect(languageServer.startSession).toHaveBeenCalledTimes(1));
  first.unmount();
  const second = start();
  starting.open();
  await waitFor(() => expect(second.result.current.ready).toBe(true));
  expect(calls).toEqual(['late start', 'stop', 'start /game/inner/a.gd']);
});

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
  // Replaces the default answer and its logging, so `calls` gets no starts here.
  languageServer.startSession.mockResolvedValue(answer);
  const { result } = start();
  await waitFor(() => expect(result.current).toMatchObject({ ready: true, ...expected }));
});

it('asks the host only about a folder that is there', async () => {
  // Read without a wait: a root that begins with `~` has to be refused in the first render.
  expect(start('~/dev/game').result.current.error).toMatch(/^Diagnostics need a local project folder/);
  const missing = async () => Promise.reject(new Error('Working directory not available: /game'));
  const { result } = start('/game', null, missing);
  await waitFor(() => expect(result.current.error).toBe('Working directory not available: /game'));
  vi.stubGlobal('quorvelDesktop', undefined);
  expect(start().result.current).toMatchObject({ enabled: false, ready: true, degraded: false });
  // Covers all three cases: the refused root, the folder that `prepareRoot` rejects, and the page
  // without the desktop global.
  expect(languageServer.startSession).not.toHaveBeenCalled();
});
