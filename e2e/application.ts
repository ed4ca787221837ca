// Starts the built application, hidden, on a profile of its own and against a service of its own, and hands the test
// its page. Tests run side by side.
import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { type Browser, type ConnectOverCDPTransport, chromium, type Locator, type Page } from 'playwright-core';
import { WebSocket } from 'ws';
import { removeFolder } from '../scripts/removeFolder.mjs';
import { ControlClient } from '../service/controlClient';
import { type RunningService, startService } from '../service/createService';
import { type MannerName, usualManner } from '../service/manner';
import { DEMO_EMAIL, DEMO_PASSWORD } from '../service/seed';
import type { QuorvelDesktopBridge } from '../shared/bridge';

declare global {
  interface Window {
    quorvelDesktop: QuorvelDesktopBridge;
  }
}

const projectFolder = dirname(dirname(fileURLToPath(import.meta.url)));

interface ApplicationOptions {
  /** Added to the application's environment. */
  env?: Record<string, string>;
  /** How its service answers where the API leaves a choice; else QUORVEL_SERVICE_MANNER says so. */
  manner?: MannerName;
  /** false: the test starts it with start(). */
  start?: boolean;
  /** Whether the page preloads, while idle, what people may open later. */
  preparesAhead?: boolean;
  /** Where the application lies, if not in this checkout. */
  installation?: string;
}

export class Application {
  page!: Page;
  /** Steers the service, and plays the person at the system browser. */
  readonly control: ControlClient;
  private host: ChildProcess | null = null;
  private browser: Browser | null = null;
  private written = '';
  /** signIn() has opened a session that the page doesn't know of yet. */
  private isPageBehind = false;

  private constructor(
    readonly service: RunningService,
    /** Everything that this application keeps; removed at the end. */
    readonly folder: string,
    readonly env: Record<string, string>,
    /** From the next start on. */
    public preparesAhead: boolean,
    private readonly installation: string,
  ) {
    this.control = new ControlClient(service.url);
  }

  static async launch(options: ApplicationOptions = {}): Promise<Application> {
    const folder = mkdtempSync(join(tmpdir(), 'quorvel-e2e-'));
    mkdirSync(join(folder, 'control'));
    const service = await startService({ manner: options.manner ?? usualManner() });
    const { env = {}, preparesAhead = false, installation = projectFolder } = options;
    const application = new Application(service, folder, env, preparesAhead, installation);
    try {
      if (options.start !== false) await application.start();
    } catch (error) {
      // Else it would be orphaned: the caller never gets it.
      await application.close();
      throw error;
    }
    return application;
  }

  get userDataDir(): string {
    return join(this.folder, 'user-data');
  }

  /** What the host has written so far. */
  get output(): string {
    return this.written;
  }

  async start(): Promise<void> {
    const portFile = () => findFile(this.userDataDir, 'DevToolsActivePort');
    const stale = portFile();
    if (stale) rmSync(stale);
    const host = spawn(process.execPath, [join(this.installation, 'build/host/main.js'), '--hidden'], {
      cwd: this.installation,
      env: {
        ...process.env,
        LANG: 'en_US.UTF-8',
        LC_ALL: '',
        QUORVEL_WEB_URL: this.service.url,
        QUORVEL_USER_DATA_DIR: this.userDataDir,
        QUORVEL_DEVTOOLS: '1',
        QUORVEL_TEST_CONTROL: join(this.folder, 'control'),
        ...this.env,
      },
      stdio: ['ignore', 'pipe', 'pipe'],
    });
    this.host = host;
    for (const stream of [host.stdout, host.stderr]) stream.on('data', (chunk) => (this.written += String(chunk)));
    const [port, path] = await waitFor(() => {
      if (host.exitCode !== null) throw new Error(`The application ended with ${host.exitCode}:\n${this.written}`);
      const file = portFile();
      const lines = file ? readFileSync(file, 'utf8').split('\n') : [];
      return lines.length === 2 ? lines : null;
    }, 'the DevTools port');
    this.browser = await chromium.connectOverCDP(await connect(`ws://127.0.0.1:${port}${path}`));
    this.page = await waitFor(
      () =>
        this.browser
          ?.contexts()
          .flatMap((context) => context.pages())
          .find((page) => !page.url().startsWith('data:') && page.url() !== 'about:blank'),
      'the main window',
    );
    // Machines that run tests are busy.
    this.page.setDefaultTimeout(30_000);
    // Without a GPU each frame of an animation costs processor time.
    await this.page.emulateMedia({ reducedMotion: 'reduce' });
    if (!this.preparesAhead) {
      await this.page.addInitScript(prepareNothing);
      // A page that replaces it meanwhile gets the init script.
      await this.page.evaluate(prepareNothing).catch((error: Error) => {
        if (!error.message.includes('Execution context was destroyed')) throw error;
      });
    }
    await this.page.waitForLoadState('load');
    this.isPageBehind = false;
  }

  /** As when the terminal that it was started from is gone. */
  closeOutput(): void {
    this.host?.stdout?.destroy();
    this.host?.stderr?.destroy();
  }

  /** One bridge call of the page; a failure comes as its message. */
  call(channel: string, op: string, args: Record<string, unknown> = {}): Promise<unknown> {
    return this.page.evaluate(
      ([channel, op, args]) =>
        window.quorvelDesktop.invoke(channel, { op, args }).catch((error: Error) => `failed: ${error.message}`),
      [channel, op, args] as const,
    );
  }

  /** Opens a session without the sign-in screen. */
  async signIn(email = DEMO_EMAIL): Promise<void> {
    const body = { email, password: DEMO_PASSWORD };
    const reply = await this.call('quorvel:api', 'request', { method: 'POST', path: '/auth/login', body });
    if ((reply as { status?: number }).status !== 200) throw new Error(`Could not sign in: ${JSON.stringify(reply)}`);
    this.isPageBehind = true;
  }

  /** As a user who follows a link to a screen. Only the first time after signIn() the page begins anew. */
  async visit(path: string): Promise<void> {
    const address = new URL(path, this.page.url()).href;
    if (this.isPageBehind) await this.page.goto(address);
    else {
      await this.page.evaluate((address) => {
        history.pushState(null, '', address);
        dispatchEvent(new PopStateEvent('popstate'));
      }, address);
    }
    this.isPageBehind = false;
  }

  /** Without the code editor's own, which are empty until it has something to say. */
  alerts(): Locator {
    return this.page.getByRole('alert').filter({ hasText: /\S/ });
  }

  /** As a user who picks files in the page's file input. */
  async pickFiles(selector: string, files: string[]): Promise<void> {
    const devtools = await this.page.context().newCDPSession(this.page);
    const { root } = await devtools.send('DOM.getDocument');
    const { nodeId } = await devtools.send('DOM.querySelector', { nodeId: root.nodeId, selector });
    await devtools.send('DOM.setFileInputFiles', { files, nodeId });
    await devtools.detach();
  }

  /** As a user who closes the application. */
  async quit(): Promise<void> {
    await this.end('SIGTERM');
  }

  /** As a power cut would. */
  async kill(): Promise<void> {
    await this.end('SIGKILL');
  }

  async restart(): Promise<void> {
    await this.quit();
    await this.start();
  }

  /** The next folder dialogs answer these, first to last; null is a cancelled dialog. */
  answerFolderDialogs(...answers: (string | null)[]): void {
    writeFileSync(join(this.folder, 'control/pick-folder.json'), JSON.stringify(answers));
  }

  /** Makes a project in a folder of its own, as people do, signed in if nobody is; its page is open afterwards. */
  async createProject(name = 'Skyforge'): Promise<{ id: string; folder: string }> {
    const games = join(this.folder, 'games');
    const folder = join(games, name);
    mkdirSync(games, { recursive: true });
    const members = await this.call('quorvel:api', 'request', { method: 'GET', path: '/members' });
    if ((members as { status?: number }).status !== 200) await this.signIn();
    await this.visit('/projects');
    await this.page.getByRole('button', { name: 'New Project', exact: true }).first().click();
    const dialog = this.page.getByRole('dialog');
    await dialog.getByRole('textbox').first().fill(name);
    this.answerFolderDialogs(games);
    await dialog.getByRole('button', { name: 'Browse' }).click();
    await waitFor(async () => (await dialog.getByLabel('Location').inputValue()) === games, 'the location');
    await dialog.getByRole('button', { name: 'Create Project' }).click();
    await this.page.waitForURL(/\/projects\/prj_/);
    return { id: /prj_[\w-]+/.exec(this.page.url())![0], folder };
  }

  /** Addresses that were handed to the system browser. */
  openedAddresses(): string[] {
    return readLines(join(this.folder, 'control/opened.log'));
  }

  revealedFiles(): string[] {
    return readLines(join(this.folder, 'control/revealed.log'));
  }

  async close(): Promise<void> {
    await this.end('SIGTERM');
    await this.service.close();
    await removeFolder(this.folder);
  }

  private async end(signal: NodeJS.Signals): Promise<void> {
    const host = this.host;
    this.host = null;
    if (host && host.exitCode === null && host.signalCode === null) {
      const ended = once(host, 'exit');
      host.kill(signal);
      await ended;
    }
    await this.browser?.close().catch(() => {});
    this.browser = null;
  }
}

/** Playwright's own connection would have the browser compress each message. */
async function connect(address: string): Promise<ConnectOverCDPTransport> {
  const socket = new WebSocket(address, { perMessageDeflate: false, maxPayload: 2 ** 28 });
  const transport: ConnectOverCDPTransport = {
    send: (message) => socket.send(JSON.stringify(message)),
    close: () => socket.close(),
  };
  socket.on('message', (data) => {
    const message = JSON.parse(String(data));
    // Each message in a task of its own: the promises that it settles run before the next one.
    setImmediate(() => transport.onmessage?.(message));
  });
  socket.on('close', () => transport.onclose?.());
  await once(socket, 'open');
  // A 'close' follows each error.
  socket.on('error', () => {});
  return transport;
}

/**
 * Runs in the page. Drops idle callbacks that may wait for seconds: they only preload, which would take processor time
 * from other tests.
 */
function prepareNothing(): void {
  const { requestIdleCallback } = window;
  window.requestIdleCallback = (work, { timeout = 0 } = {}) =>
    timeout > 1000 ? 0 : requestIdleCallback(work, { timeout });
}

/** Polls until `read` returns something truthy. */
export async function waitFor<T>(read: () => T | Promise<T>, what: string, limitMs = 45_000): Promise<NonNullable<T>> {
  const end = Date.now() + limitMs;
  for (;;) {
    const value = await read();
    if (value) return value as NonNullable<T>;
    if (Date.now() > end) throw new Error(`Waited in vain for ${what}`);
    await new Promise((resolve) => setTimeout(resolve, 50));
  }
}

/** The names of the complete files in a folder, without those that are still being written. */
export function savedFiles(folder: string): string[] {
  if (!existsSync(folder)) return [];
  return readdirSync(folder)
    .filter((name) => !name.startsWith('.quorvel-partial-') && !/\.tmp-\d+-\d+$/.test(name))
    .sort();
}

/**
 * What the application keeps in a file of records; null before there is one. While it is being replaced, only its
 * backup is there.
 */
export function keptRecord<T>(file: string): T | null {
  // A race: when it is replaced between the first two reads, the third finds it.
  for (const present of [file, `${file}.bak`, file]) {
    try {
      return JSON.parse(readFileSync(present, 'utf8'));
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error;
    }
  }
  return null;
}

function findFile(folder: string, name: string): string | null {
  if (!existsSync(folder)) return null;
  for (const entry of readdirSync(folder, { withFileTypes: true })) {
    if (entry.name === name) return join(folder, name);
    if (entry.isDirectory() && existsSync(join(folder, entry.name, name))) return join(folder, entry.name, name);
  }
  return null;
}

const readLines = (file: string) => (existsSync(file) ? readFileSync(file, 'utf8').split('\n').filter(Boolean) : []);
