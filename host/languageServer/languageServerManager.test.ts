/*
 * Runs the manager against real child processes and real WebSockets. One small server script,
 * written into a fresh temporary folder, serves both as the Godot binary and as the program behind
 * the OmniSharp launch. The tests go through `manager.ops`, by default with the session key `key`,
 * and then either talk JSON-RPC over the returned address or follow the process by the `pid` file
 * in its project folder. Folder, manager and runtimes are made anew before each test, while
 * sockets collect in a shared list that the cleanup empties.
 */
import { mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { createConnection } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { CancellationTokenSource, type MessageConnection, ParameterStructures } from 'vscode-jsonrpc/node';
import { WebSocket } from 'ws';
import { removeFolder } from '../../scripts/removeFolder.mjs';
import type { PageSender } from '../shell/shell';
import { lacks } from '../testing/lacks';
import { type LanguageRuntimes, LanguageServerManager } from './languageServerManager';
import { writeLanguageServer } from './testing/testLanguageServer';
import { webSocketConnection } from './webSocketConnection';

const PAGE_ORIGIN = 'https://app.example';
/**
 * The manager's handlers read their first argument alone, so an empty object is enough as the
 * sender.
 */
const page = {} as PageSender;

let folder: string;
let manager: LanguageServerManager;
/**
 * Writable, so that a test can swap a resolver after the manager was built. This works because the
 * manager keeps this very object and asks it again at each start.
 */
let runtimes: { -readonly [K in keyof LanguageRuntimes]: LanguageRuntimes[K] };
const sockets: WebSocket[] = [];

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'language-server-'));
  const server = writeLanguageServer(folder);
  // Godot is started as the script file itself, OmniSharp as Node with the script as its first
  // argument.
  runtimes = {
    resolveGodotBinary: () => server,
    resolveOmniSharpLaunch: () => ({
      command: process.execPath,
      args: [server, '-lsp'],
      serverRoot: folder,
      env: { DOTNET_ROOT: '/dotnet' },
    }),
  };
  manager = new LanguageServerManager(runtimes, PAGE_ORIGIN);
});

// The clock becomes real again first. The servers are told to end before the folder they work in
// is removed, and `splice(0)` empties the list while handing out its sockets, so the next test
// begins with none.
afterEach(async () => {
  vi.useRealTimers();
  manager.disposeAll();
  for (const socket of sockets.splice(0)) socket.terminate();
  await removeFolder(folder);
});

/**
 * Makes a folder of empty files, since it is their names that matter here. A name can be used once
 * per test, because `mkdirSync` throws when the folder exists.
 */
const project = (name: string, ...files: string[]): string => {
  const root = join(folder, name);
  mkdirSync(root);
  for (const file of files) writeFileSync(join(root, file), '');
  return root;
};

/**
 * `more` is spread last, so a test can override the session key as well as name an open file.
 */
const start = (serverId: string, rootPath: string, more: { sessionKey?: string; activeFilePath?: string } = {}) =>
  manager.ops.start({ sessionKey: 'key', serverId, rootPath, ...more }, page);
const stop = () => manager.ops.stop({ sessionKey: 'key' }, page);

/**
 * The socket is listed before it has opened, so that a refused one is cleaned up too.
 */
const open = (url: string | null, origin = PAGE_ORIGIN): WebSocket => {
  const socket = new WebSocket(url ?? '', { origin });
  sockets.push(socket);
  return socket;
};

/**
 * Waits for the handshake and rejects on an error, so that a refused client fails at once instead
 * of running into the test's time limit.
 */
const connect = async (url: string | null): Promise<MessageConnection> => {
  const socket = open(url);
  await new Promise((resolve, reject) => socket.once('open', resolve).once('error', reject));
  const connection = webSocketConnection(socket);
  connection.listen();
  return connection;
};

/**
 * Reading throws while there is no file yet, and a file that is still empty gives 0. Both make
 * `waitFor` try again, for up to 10 seconds.
 */
const processOf = (root: string) =>
  vi.waitFor(() => {
    const pid = Number(readFileSync(join(root, 'pid'), 'utf8'));
    expect(pid).toBeGreaterThan(0);
    return pid;
  }, 10_000);
/**
 * Signal 0 delivers nothing and just asks whether the process exists; ESRCH is the answer that it
 * does not.
 */
const ended = (pid: number) => vi.waitFor(() => expect(() => process.kill(pid, 0)).toThrow('ESRCH'), 10_000);

describe('the bridge to a running server', () => {
  it.skipIf(lacks.unixPrograms)(
    'keeps the first message until the server is connected, and the connection for later clients',
    async () => {
      const root = project('game', 'project.godot');
      const started = await start('gdscript', root);
      expect(started).toMatchObject({ started: true, error: null, degraded: false, projectRoot: root });

      // The request for the socket and the first message arrive in one piece, before anybody could connect to the server.
      const { port, pathname, host } = new URL(started.websocketUrl ?? '');
      const message = '{"jsonrpc":"2.0","id":7,"method":"initialize","params":{"rootUri":null}}';
      const upgrade = [
        `GET ${pathname} HTTP/1.1`,
        `Host: ${host}`,
        'Connection: Upgrade',
        'Upgrade: websocket',
        'Sec-WebSocket-Version: 13',
        `Sec-WebSocket-Key: ${'A'.repeat(22)}==`,
      ].join('\r\n');
      // A WebSocket frame by hand: 0x81 is a complete text message, and the second byte joins the
      // mask bit, which clients must set, with the length. The message has 72 bytes, so the byte
      // is 0x80 | 72 = 200. This short form holds up to 125 bytes; a longer message would need an
      // extended length field.
      const frame = Buffer.from([0x81, 0x80 | message.length, 0, 0, 0, 0]);
      const eager = createConnection(Number(port), '127.0.0.1');
      // One single write, which Node holds back until the socket is connected, keeps the upgrade
      // and the frame together.
      eager.write(Buffer.concat([Buffer.from(`${upgrade}\r\n\r\n`), frame, Buffer.from(message)]));
      let received = '';
      // The answer mixes HTTP headers, binary frame headers and JSON. Latin-1 turns each byte into
      // one character, so no byte can spoil the text around it.
      eager.setEncoding('latin1').on('data', (chunk) => {
        received += chunk;
      });
      await vi.waitFor(() =>
        expect(received).toContain('{"jsonrpc":"2.0","id":7,"result":{"received":{"rootUri":null}}}'),
      );
      eager.destroy();

      // Each call connects a client of its own, after the first one was destroyed, so the server
      // has to outlive its clients to answer both alike.
      const about = async () => (await connect(started.websocketUrl)).sendRequest('about');
      expect(await about()).toEqual(await about());
    },
  );

  it('carries every kind of message unchanged, both ways', async () => {
    // C# servers are bridged over stdio, whereas the GDScript test above goes over TCP.
    const { websocketUrl } = await start('csharp', project('plain'));
    const client = await connect(websocketUrl);
    // Must be registered before `askBack`, during which the server sends this request to the
    // client and returns what it was told.
    client.onRequest('workspace/configuration', (params) => ({ configured: params }));

    expect(await client.sendRequest('askBack')).toEqual({ configured: { items: [1, 2] } });
    // A request without parameters has to arrive without them. In the next one, the positional
    // parameters 1 and [2] have to arrive as [1,[2]], with the inner array intact.
    expect(await client.sendRequest('shutdown')).toEqual({ received: 'nothing' });
    expect(await client.sendRequest('list', ParameterStructures.byPosition, 1, [2])).toEqual({ received: [1, [2]] });
    await expect(client.sendRequest('fail')).rejects.toMatchObject({
      code: -32001,
      message: 'no such symbol',
      data: { line: 3 },
    });

    // The handler is set before the notification goes out, otherwise the reply could arrive with
    // nobody listening.
    const progress = new Promise((resolve) => client.onNotification('$/progress', resolve));
    await client.sendNotification('loaded', { files: 2 });
    expect(await progress).toEqual({ token: 'loaded', value: { files: 2 } });

    const cancellation = new CancellationTokenSource();
    const cancelled = client.sendRequest('untilCancelled', cancellation.token);
    // Messages keep their order, so an answer to this later request shows that the server has
    // already read `untilCancelled`. Without it, the cancellation might come before there is
    // anything to cancel.
    await client.sendRequest('about');
    cancellation.cancel();
    expect(await cancelled).toBe('cancelled');
  });

  it('survives nonsense from a client and answers what a dying server leaves behind', async () => {
    const { websocketUrl } = await start('csharp', project('plain'));
    const socket = open(websocketUrl);
    await new Promise((resolve) => socket.once('open', resolve));
    // Broken JSON, JSON that is no object, and a cancellation without parameters. They are sent
    // raw, because a JSON-RPC connection would not produce them.
    for (const nonsense of ['{', 'null', '{"method":"$/cancelRequest"}']) socket.send(nonsense);
    const client = webSocketConnection(socket);
    client.listen();
    // The pending request is rejected by the disposal of its connection instead of waiting
    // forever.
    await expect(client.sendRequest('die')).rejects.toThrow('disposed');
    // True although the process is dead: a session stays in the manager's map until a stop or
    // another start removes it.
    expect(await stop()).toEqual({ stopped: true });
  });

  it('gives up a server that announces more than anybody can keep', async () => {
    vi.spyOn(console, 'warn').mockReturnValue();
    const { websocketUrl } = await start('csharp', project('plain'));
    // To the client this looks like a death of the server: the connection is disposed and the open
    // request rejected.
    await expect((await connect(websocketUrl)).sendRequest('flood')).rejects.toThrow('disposed');
  });

  it('lets in only who knows the address, and of web pages only ours', async () => {
    const { websocketUrl } = await start('csharp', project('plain'));
    const refusal = (socket: WebSocket) => new Promise((resolve) => socket.once('error', (e) => resolve(e.message)));
    // Host and port are right but the path is gone, and the path is what a client has to know:
    // 400. With the right path and a foreign origin the answer is 401.
    expect(await refusal(open(new URL('/', websocketUrl ?? '').href))).toContain('400');
    expect(await refusal(open(websocketUrl, 'https://elsewhere.example'))).toContain('401');
    // Browsers send the text `null` as origin for pages without one of their own, such as
    // sandboxed frames.
    expect(await refusal(open(websocketUrl, 'null'))).toContain('401');
    // Built without `open`, which would add an origin. A client that sends none is no web page and
    // is let in by the address alone.
    const withoutOrigin = new WebSocket(websocketUrl ?? '');
    sockets.push(withoutOrigin);
    await new Promise((resolve, reject) => withoutOrigin.once('open', resolve).once('error', reject));
  });
});

describe.skipIf(lacks.unixPrograms)('the life of a server', () => {
  it('ends with a stop, with the next start of its key and with the application', async () => {
    const root = project('game', 'project.godot');
    await start('gdscript', root);
    const first = await processOf(root);
    // An unknown id is noticed after the old session was stopped. The start therefore fails and
    // still ends the first server, and the stop below finds nothing left.
    await expect(start('', root)).rejects.toThrow('Unsupported serverId: ');
    await ended(first);
    expect(await stop()).toEqual({ stopped: false });

    await start('gdscript', root);
    const second = await processOf(root);
    expect(await stop()).toEqual({ stopped: true });
    await ended(second);

    const other = project('other');
    await start('csharp', other);
    const third = await processOf(other);
    manager.disposeAll();
    await ended(third);
  });

  it('goes on until a file of another project is open, and begins anew when it has died', async () => {
    const [first, second] = [project('first', 'project.godot'), project('second', 'project.godot')];
    // The root is the common parent folder, so the open file alone decides which project is meant.
    const openFile = (file: string) => start('auto', folder, { activeFilePath: join(folder, file) });
    const started = await openFile('first/a.gd');
    const pid = await processOf(first);
    // A file without a language server returns before anything is stopped, so the running server
    // is kept for the next script.
    expect(await openFile('first/README.md')).toMatchObject({ started: false, reason: 'unsupported-language' });
    // Equal down to the address, which means the same server was reused.
    expect(await openFile('first/b.gd')).toEqual(started);
    expect(() => process.kill(pid, 0)).not.toThrow();

    process.kill(pid, 'SIGKILL');
    // Until the manager has noticed the death it hands out the old answer, so the start is
    // repeated until the address changes.
    await vi.waitFor(async () => expect((await openFile('first/b.gd')).websocketUrl).not.toBe(started.websocketUrl));
    const next = await processOf(first);
    await openFile('second/a.gd');
    await ended(next);
    await processOf(second);
  });

  it('ends with the application also while its port is still closed', async () => {
    const root = project('game', 'project.godot', 'keep-port-closed');
    const started = start('gdscript', root);
    const next = manager.ops.restart({ sessionKey: 'key', serverId: 'gdscript', rootPath: root }, page);
    // The expectation is attached before the rejection can happen; otherwise it would count as
    // unhandled while the test awaits other things.
    const refused = expect(next).rejects.toThrow('closing');
    const pid = await processOf(root);
    // Aborts the start that hangs. Then the queued restart gets its turn and is refused, because
    // nothing may be opened after the disposal.
    manager.disposeAll();
    expect(await started).toMatchObject({ started: false, degraded: true });
    await refused;
    await ended(pid);
  });

  it('is not waited for when it crashes, or when nobody wants it any more', async () => {
    vi.spyOn(console, 'warn').mockReturnValue();
    // The end of the process decides the start, so the failure names the exit code instead of a
    // port that did not open.
    expect(await start('gdscript', project('crashing', 'project.godot', 'crash'))).toMatchObject({
      started: false,
      error: 'Godot ended by itself (3).',
    });
    const root = project('game', 'project.godot', 'keep-port-closed');
    const started = start('gdscript', root);
    const pid = await processOf(root);
    await stop();
    expect(await started).toMatchObject({ started: false });
    await ended(pid);
  });

  it('keeps nobody waiting who stops it, however many starts stand in line behind one that hangs', async () => {
    const root = project('game', 'project.godot', 'keep-port-closed');
    const starts = [1, 2, 3].map(() => start('gdscript', root));
    const pid = await processOf(root);
    // The stop aborts the first start directly. The other two get their turn while the key is
    // still called off, and give up without starting a process.
    await stop();
    expect((await Promise.all(starts)).map(({ started }) => started)).toEqual([false, false, false]);
    await ended(pid);
  });

  it('ends when its port stays closed for too long', async () => {
    const root = project('game', 'project.godot', 'keep-port-closed');
    // `Date` alone is faked: real timers keep the polling alive while the clock jumps 30,001 ms
    // ahead, past the deadline for the port.
    vi.useFakeTimers({ toFake: ['Date'] });
    const started = start('gdscript', root);
    const pid = await processOf(root);
    vi.setSystemTime(Date.now() + 30_001);
    expect(await started).toMatchObject({
      started: false,
      websocketUrl: null,
      error: expect.stringMatching(/^TCP 127\.0\.0\.1:\d+ not ready$/),
      degraded: true,
    });
    await ended(pid);
  });

  it('is one for each key, however fast the starts follow each other', async () => {
    const first = project('first', 'project.godot');
    const second = project('second', 'project.godot');
    // The second start waits for the first to finish and then replaces it, so both servers run for
    // a while and both leave a pid file.
    await Promise.all([start('gdscript', first), start('gdscript', second)]);
    await ended(await processOf(first));
    expect(await stop()).toEqual({ stopped: true });
    await ended(await processOf(second));
  });
});

describe('the server for a folder', () => {
  it.each([
    {
      files: ['Game.csproj'],
      // A lone project file is passed as its folder, and with no project at all `-s` is left out.
      args: (root: string) => ['-lsp', '-s', root],
      found: { solutionPath: null, projectCount: 1 },
    },
    { files: [], args: () => ['-lsp'], found: { solutionPath: null, projectCount: 0 } },
  ])('starts OmniSharp for $files', async ({ files, args, found }) => {
    const root = project('game', ...files);
    const started = await start('csharp', root);
    expect(started).toMatchObject(found);
    const client = await connect(started.websocketUrl);
    // `cwd` and `dotnet` show that the working folder and the environment of the launch reach the
    // process.
    expect(await client.sendRequest('about')).toMatchObject({ args: args(root), cwd: root, dotnet: '/dotnet' });
  });

  it('is chosen by the open file', async () => {
    // Fits both languages, so that the extension of the open file has to decide. The solution is
    // preferred to the project file beside it.
    const root = project('game', 'project.godot', 'Game.sln', 'Game.csproj');
    const started = await start('auto', folder, { activeFilePath: join(root, 'Player.cs') });
    const solutionPath = join(root, 'Game.sln');
    expect(started).toMatchObject({ started: true, serverId: 'csharp', projectRoot: root, solutionPath });
    const client = await connect(started.websocketUrl);
    expect(await client.sendRequest('about')).toMatchObject({ args: ['-lsp', '-s', solutionPath] });

    // No server is needed here, which is no failure: `error` is null and `degraded` false.
    expect(await start('auto', folder, { activeFilePath: join(root, 'tool.ts') })).toEqual({
      started: false,
      websocketUrl: null,
      error: null,
      degraded: false,
      serverId: null,
      projectRoot: null,
      reason: 'builtin',
    });
  });

  it('says what is missing', async () => {
    const root = project('game', 'project.godot');
    const failure = async (serverId: string, rootPath: string) => (await start(serverId, rootPath)).error;
    expect(await failure('auto', join(folder, 'gone'))).toBe(
      `Workspace folder does not exist: ${join(folder, 'gone')}`,
    );
    expect(await failure('gdscript', project('empty'))).toBe('No project.godot found under the workspace root.');
    // Missing arguments reject the call, whereas something missing on the machine comes back as a
    // result with an `error`.
    await expect(start('gdscript', '')).rejects.toThrow('sessionKey and rootPath are required');

    // The launch resolves but its command does not exist, so the failure comes from spawning and
    // must still arrive as a result.
    runtimes.resolveOmniSharpLaunch = () => ({
      command: join(folder, 'gone'),
      args: [],
      serverRoot: folder,
      env: { DOTNET_ROOT: '' },
    });
    expect(await failure('csharp', root)).toContain('ENOENT');

    runtimes.resolveGodotBinary = () => null;
    runtimes.resolveOmniSharpLaunch = () => null;
    expect(await failure('csharp', root)).toContain('.NET SDK');
    // Without an open file the search below the root finds `game`. The failed answer still names
    // the language and the project it was meant for.
    expect(await start('auto', folder)).toMatchObject({
      error: expect.stringContaining('Godot'),
      degraded: true,
      serverId: 'gdscript',
      projectRoot: root,
    });
    expect(await manager.ops.status({}, page)).toEqual({
      godot: { available: false, binary: null, expected_version: '4.x' },
      csharp: { available: false, omnisharp_root: null },
    });
  });
});
