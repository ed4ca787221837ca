// Puts a language server, which speaks over TCP or its standard streams, behind a loopback WebSocket that the page can
// reach. All that a bridge starts or opens ends when its `life` is aborted, also while the bridge is still being built; and a
// server that ends by itself ends that life.
import type { ChildProcess, SpawnOptions } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { type AddressInfo, connect, createServer } from 'node:net';
import { pipeline, type Readable, type Writable } from 'node:stream';
import { setTimeout as wait } from 'node:timers/promises';
import { createMessageConnection, type MessageConnection, ParameterStructures } from 'vscode-jsonrpc/node';
import { WebSocketServer } from 'ws';
import { endWithHost } from '../programs/endWithHost';
import { killProcessTree } from '../programs/killProcessTree';
import { startProgram } from '../programs/startProgram';
import { MessageLimit } from './messageLimit';
import { webSocketConnection } from './webSocketConnection';

const LOOPBACK = '127.0.0.1';
const SERVER_PORT_TIMEOUT_MS = 30_000;
const PORT_RETRY_MS = 200;

/** Whoever aborts it waits no longer than this for a program that can't be ended. */
const END_TIMEOUT_MS = 5_000;

/** Of a session: aborting it ends all that was started for it. */
export class ServerLife extends AbortController {
  private readonly programs: Promise<unknown>[] = [];

  add(program: ChildProcess): void {
    this.programs.push(new Promise((resolve) => program.once('exit', resolve).once('error', resolve)));
  }

  /** Settles when no program runs any more: until then they may write into the project. */
  async end(): Promise<void> {
    this.abort();
    await Promise.race([Promise.all(this.programs), wait(END_TIMEOUT_MS, undefined, { ref: false })]);
  }
}

export interface BridgeOptions {
  /** The only web page that may connect. */
  pageOrigin: string;
  life: ServerLife;
}

interface LanguageServerProgram {
  command: string;
  args: readonly string[];
  cwd: string;
  /** Laid over the host's own environment. */
  env: Readonly<Record<string, string>>;
}

/** A port that was free a moment ago. */
export async function getFreeTcpPort(): Promise<number> {
  const server = createServer().listen(0, LOOPBACK);
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  server.close();
  await once(server, 'close');
  return port;
}

/** Settles only when Godot ends, as a failure that says so. */
export function spawnGodotLanguageServer(
  godot: string,
  projectRoot: string,
  port: number,
  life: ServerLife,
): Promise<never> {
  const args = ['-e', '--path', projectRoot, '--headless', '--lsp-port', String(port), '--quiet'];
  const child = startServer(godot, args, { stdio: 'ignore' }, life);
  const end = new Promise<never>((_, reject) => {
    child.once('error', reject);
    child.once('exit', (code, signal) => reject(new Error(`Godot ended by itself (${signal ?? code}).`)));
  });
  end.catch((error) => {
    if (!life.signal.aborted) console.warn('[lsp] godot process error', error);
  });
  return end;
}

/** Answers the WebSocket's address once the server's port accepts connections. */
export async function bridgeTcpToWebSocket(port: number, options: BridgeOptions): Promise<string> {
  await waitForTcpPort(port, options.life.signal);
  // The first client opens the connection, all later ones share it.
  let server: Promise<MessageConnection> | undefined;
  return serveClients(() => {
    server ??= connectTcpLanguageServer(port, options.life.signal);
    return server;
  }, options);
}

/** Answers the WebSocket's address once the program runs. */
export async function bridgeStdioToWebSocket(program: LanguageServerProgram, options: BridgeOptions): Promise<string> {
  const server = await spawnLanguageServer(program, options.life);
  return serveClients(async () => server, options);
}

async function waitForTcpPort(port: number, life: AbortSignal): Promise<void> {
  const startedAt = Date.now();
  while (!(await acceptsConnections(port))) {
    if (Date.now() - startedAt > SERVER_PORT_TIMEOUT_MS) throw new Error(`TCP ${LOOPBACK}:${port} not ready`);
    await wait(PORT_RETRY_MS, undefined, { signal: life });
  }
}

async function acceptsConnections(port: number): Promise<boolean> {
  const socket = connect(port, LOOPBACK);
  try {
    await once(socket, 'connect');
    return true;
  } catch {
    return false;
  } finally {
    socket.destroy();
  }
}

async function connectTcpLanguageServer(port: number, life: AbortSignal): Promise<MessageConnection> {
  const socket = connect({ port, host: LOOPBACK, signal: life });
  await once(socket, 'connect');
  return listenToServer(socket, socket, life);
}

async function spawnLanguageServer(program: LanguageServerProgram, life: ServerLife): Promise<MessageConnection> {
  const { command, args, cwd, env } = program;
  const child = startServer(command, args, { cwd, env: { ...process.env, ...env } }, life);
  await once(child, 'spawn');
  child.on('error', (error) => console.warn('[lsp] process error', error));
  child.stderr!.setEncoding('utf8').on('data', (chunk: string) => {
    const text = chunk.trim();
    if (text) console.warn('[lsp]', text);
  });
  return listenToServer(child.stdout!, child.stdin!, life.signal);
}

/** The server is killed with its `life`: while it is still starting, it may ignore SIGTERM. */
function startServer(program: string, args: readonly string[], options: SpawnOptions, life: ServerLife): ChildProcess {
  const child = startProgram(program, args, {
    ...options,
    windowsHide: true,
    // The leader of a process group, which can be ended as a whole.
    detached: process.platform !== 'win32',
  });
  endWithHost(child);
  life.add(child);
  life.signal.addEventListener('abort', () => killProcessTree(child, { signal: 'SIGKILL' }), { once: true });
  // Deferred, so that callers get the error of the exit and not that of the abort.
  child.once('exit', () => setImmediate(() => life.abort()));
  return child;
}

function listenToServer(output: Readable, input: Writable, life: AbortSignal): MessageConnection {
  const messages = new MessageLimit();
  pipeline(output, messages, (error) => {
    if (error && !life.aborted) console.warn('[lsp] server output ended', error);
  });
  const server = createMessageConnection(messages, input);
  // Requests that a server leaves behind when it ends are answered with an error.
  server.onClose(() => server.dispose());
  server.listen();
  return server;
}

async function serveClients(connectServer: () => Promise<MessageConnection>, options: BridgeOptions): Promise<string> {
  const { listener, url } = await listenOnRandomPort(options);
  listener.on('connection', async (socket) => {
    // A client may speak before the server's connection stands. Its words wait in the socket until both are joined.
    socket.pause();
    socket.on('error', (error) => console.warn('[lsp] client error', error));
    try {
      const server = await connectServer();
      const client = webSocketConnection(socket);
      forwardConnections(client, server);
      client.listen();
      socket.resume();
    } catch (error) {
      console.warn('[lsp] no connection to the server', error);
      socket.terminate();
    }
  });
  return url;
}

/** Any web site can try a loopback port: the address is a secret, and pages other than ours are turned away. */
async function listenOnRandomPort({
  pageOrigin,
  life,
}: BridgeOptions): Promise<{ listener: WebSocketServer; url: string }> {
  const { signal } = life;
  signal.throwIfAborted();
  const path = `/${randomUUID()}`;
  const listener = new WebSocketServer({
    host: LOOPBACK,
    port: 0,
    path,
    verifyClient: ({ origin }: { origin?: string }) => origin === undefined || origin === pageOrigin,
  });
  signal.addEventListener('abort', () => listener.close(), { once: true });
  await once(listener, 'listening', { signal });
  listener.on('error', (error) => console.warn('[lsp] listener error', error));
  return { listener, url: `ws://${LOOPBACK}:${(listener.address() as AddressInfo).port}${path}` };
}

/** Joins both ways. When several clients share a server, the latest gets what the server says of its own accord. */
function forwardConnections(client: MessageConnection, server: MessageConnection): void {
  forward(client, server);
  forward(server, client);
}

function forward(from: MessageConnection, to: MessageConnection): void {
  const notify = async (method: string, params: unknown) => {
    try {
      await to.sendNotification(method, ...asArguments(params));
    } catch {
      // The other side has left.
    }
  };
  from.onNotification(notify);
  // The connection handles these two itself unless they have a handler of their own.
  for (const method of ['$/progress', '$/logTrace']) from.onNotification(method, (params) => notify(method, params));
  from.onRequest((method, params, token) => to.sendRequest(method, ...asArguments(params), token));
}

/** As the connection wants them, so that the parameters leave it in the form in which they came. */
function asArguments(params: unknown): unknown[] {
  if (Array.isArray(params)) return [ParameterStructures.byPosition, ...params];
  return params ? [params] : [];
}
