// The desktop shell on the Chromium, Chrome or Edge that the computer has: starts it, opens the application's windows
// in it, and ends together with it.
import { readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { findBrowser } from '../../scripts/findBrowser.mjs';
import { AlreadyRunning, StartFailure } from '../startFailure';
import { toBrowserUrl } from './appAddress';
import { BridgeServer } from './bridgeServer';
import { BrowserProcess } from './browserProcess';
import { BrowserSession } from './browserSession';
import type { PageScripts } from './chromiumWindow';
import { ChromiumWindows, placeholder } from './chromiumWindows';
import { pickFolder } from './folderDialog';
import { ProfileLock } from './profileLock';
import type { BridgeRequest, Shell, ShellWindow, WindowOptions } from './shell';
import { openExternal, revealItem } from './systemOpener';
import { controlledDesktop } from './testControl';

export interface ChromiumShellOptions {
  appDir: string;
  resourcesDir: string;
  packaged: boolean;
  version: string;
  /** When absent: `QUORVEL_USER_DATA_DIR` in an unpackaged build, else the system's usual place. */
  userDataDir?: string;
  /** Runs the same application without showing its windows. */
  hidden?: boolean;
  /** Read from `page-scripts.json` beside the running program when absent. */
  pageScripts?: PageScripts;
  env?: NodeJS.ProcessEnv;
  endProcess?: (code: number) => void;
}

/** A disk that has gone away must not keep the application alive. */
const LONGEST_ENDING_MS = 10_000;
/** For what nobody waits for, such as an upload that was given up. */
const LAST_MOMENT_MS = 500;

/** What the application's page may do without a question to the user. */
const PERMISSIONS = [
  // Without them its connections to this computer hang silently.
  { name: 'loopback-network' },
  { name: 'local-network' },
  { name: 'local-network-access' },
  // A picture is copied when it has loaded, which can be long after the click.
  { name: 'clipboard-write', allowWithoutSanitization: true },
  // For "Paste" in the menu of text fields.
  { name: 'clipboard-read' },
];

export function createChromiumShell(options: ChromiumShellOptions): Shell {
  return new ChromiumShell(options);
}

class ChromiumShell implements Shell {
  readonly packaged: boolean;
  readonly version: string;
  readonly appDir: string;
  readonly resourcesDir: string;
  readonly session = new BrowserSession(() => this.running.process.devtools.browser);
  pickFolder: Shell['pickFolder'];
  readonly openExternal: Shell['openExternal'];
  readonly revealItem: Shell['revealItem'];

  private readonly options: ChromiumShellOptions;
  private readonly env: NodeJS.ProcessEnv;
  private readonly server = new BridgeServer();
  private readonly answers = new Map<string, (request: BridgeRequest) => unknown>();
  private readonly allClosedListeners: Array<() => void> = [];
  private readonly activateListeners: Array<() => void> = [];
  private readonly beforeQuitListeners: Array<() => void> = [];
  private readonly pagesGoneListeners: Array<() => Promise<unknown>> = [];
  private readonly quitOnSignal = () => this.quit();
  private dataDir: string;
  private started: { process: BrowserProcess; windows: ChromiumWindows } | null = null;
  private lock: ProfileLock | null = null;
  private quitting = false;
  private exitCode = 0;

  constructor(options: ChromiumShellOptions) {
    this.options = options;
    this.env = options.env ?? process.env;
    this.packaged = options.packaged;
    this.version = options.version;
    this.appDir = options.appDir;
    this.resourcesDir = options.resourcesDir;
    const ownUserDataDir = options.packaged ? undefined : this.env.QUORVEL_USER_DATA_DIR;
    this.dataDir = options.userDataDir || ownUserDataDir || defaultUserDataDir(this.env);
    const control = options.packaged ? undefined : this.env.QUORVEL_TEST_CONTROL;
    const desktop = control
      ? controlledDesktop(control)
      : {
          pickFolder: ({ title }: { title: string }) => pickFolder({ title, owner: this.running.process.pid }),
          openExternal,
          revealItem,
        };
    this.pickFolder = desktop.pickFolder;
    this.openExternal = desktop.openExternal;
    this.revealItem = desktop.revealItem;
  }

  get userDataDir(): string {
    return this.dataDir;
  }

  set userDataDir(folder: string) {
    if (this.started) throw new Error('The user-data folder is fixed once the shell has started.');
    this.dataDir = folder;
  }

  get profileDir(): string {
    return join(this.dataDir, 'browser');
  }

  locale(): string {
    // Any part of `Intl` tells the locale; `PluralRules` loads fastest.
    const { locale } = new Intl.PluralRules().resolvedOptions();
    // `und` where a variable such as `LC_ALL` is set but empty: the system then reads the next one.
    return locale === 'und' ? localeOf(this.env) : locale;
  }

  async start({ selfCheck }: { selfCheck: boolean }): Promise<void> {
    const program = findBrowser();
    if (!program) throw new StartFailure('browserMissing');
    const hidden = selfCheck || (this.options.hidden ?? false);
    const devToolsPort = !this.packaged && this.env.QUORVEL_DEVTOOLS === '1';
    const scripts = this.options.pageScripts ?? readPageScripts();
    this.lock = await ProfileLock.take(this.profileDir, () => {
      if (this.quitting) return false;
      // On macOS there may be no window left.
      callAll(this.activateListeners);
      this.started?.windows.focus();
      return true;
    });
    if (!this.lock) throw new AlreadyRunning();
    const { address, mark } = placeholder('QUORVEL');
    const browserProcess = await BrowserProcess.launch({
      program,
      profileDir: this.profileDir,
      hidden,
      unthrottled: selfCheck,
      devToolsPort,
      firstPage: address,
      width: 1440,
      height: 900,
    });
    const windows = new ChromiumWindows({
      process: browserProcess,
      session: this.session,
      server: this.server,
      answers: this.answers,
      scripts,
      hidden,
      // Nobody sees a hidden page's dialogs, and nothing that drives the page through the port could answer them.
      declinesDialogs: hidden && !devToolsPort,
      onAllClosed: () => callAll(this.allClosedListeners),
      onActivate: () => callAll(this.activateListeners),
    });
    // The browser finds these commands when it begins to listen, and carries them out before anything else.
    const origin = this.pageOrigin('quorvel://app/');
    for (const permission of PERMISSIONS) {
      // Older browsers don't know them all.
      browserProcess.devtools.browser.tell('Browser.setPermission', { permission, setting: 'granted', origin });
    }
    const prepared = windows.start(mark);
    // No unhandled rejection: `ready` tells what went wrong.
    prepared.catch(() => {});
    await Promise.all([browserProcess.ready, this.server.start()]);
    await prepared;
    this.started = { process: browserProcess, windows };
    browserProcess.onEnded(() => {
      windows.closeAll();
      this.quit();
    });
    process.on('SIGINT', this.quitOnSignal);
    process.on('SIGTERM', this.quitOnSignal);
  }

  createWindow(options: WindowOptions): Promise<ShellWindow> {
    return this.running.windows.open(options);
  }

  pageOrigin(url: string): string {
    return new URL(toBrowserUrl(url)).origin;
  }

  handle(channel: string, answer: (request: BridgeRequest) => unknown): void {
    this.answers.set(channel, answer);
  }

  onAllWindowsClosed(listener: () => void): void {
    this.allClosedListeners.push(listener);
  }

  onActivate(listener: () => void): void {
    this.activateListeners.push(listener);
  }

  onBeforeQuit(listener: () => void): void {
    this.beforeQuitListeners.push(listener);
  }

  onPagesGone(finish: () => Promise<unknown>): void {
    this.pagesGoneListeners.push(finish);
  }

  quit(code = 0): void {
    this.exitCode ||= code;
    if (this.quitting) return;
    this.quitting = true;
    callAll(this.beforeQuitListeners);
    this.end()
      .catch(console.error)
      .finally(() => this.exit(this.exitCode));
  }

  private async end(): Promise<void> {
    await this.started?.windows.settle();
    await this.started?.process.close();
    const finished = Promise.allSettled(this.pagesGoneListeners.map((finish) => finish()));
    await Promise.race([finished, wait(LONGEST_ENDING_MS)]);
    if (isDiskBusy()) await wait(LAST_MOMENT_MS);
  }

  exit(code: number): void {
    this.quitting = true;
    this.server.close();
    this.lock?.release();
    process.off('SIGINT', this.quitOnSignal);
    process.off('SIGTERM', this.quitOnSignal);
    // The browser ends by itself, and in order, when the other end of its pipe is gone.
    (this.options.endProcess ?? endProcess)(code);
  }

  private get running() {
    if (!this.started) throw new Error('The shell has not started.');
    return this.started;
  }
}

const isDiskBusy = () => process.getActiveResourcesInfo().some((resource) => resource.startsWith('FSReq'));

/** Node.js waits for every file operation before it ends, also for one that will never return. */
function endProcess(code: number): void {
  if (isDiskBusy()) process.kill(process.pid, 'SIGKILL');
  else process.exit(code);
}

/** One part that fails must not keep the others from ending in order. */
function callAll(listeners: ReadonlyArray<() => void>): void {
  for (const listener of listeners) {
    try {
      listener();
    } catch (error) {
      console.error(error);
    }
  }
}

function localeOf({ LC_ALL, LC_MESSAGES, LANG }: NodeJS.ProcessEnv): string {
  const name = (LC_ALL || LC_MESSAGES || LANG || '').replace(/[.@].*/, '').replace('_', '-');
  return /^[a-z]{2,3}(-[A-Z]{2})?$/.test(name) ? name : 'en-US';
}

const readPageScripts = () =>
  JSON.parse(readFileSync(new URL('page-scripts.json', import.meta.url), 'utf8')) as PageScripts;

function defaultUserDataDir(env: NodeJS.ProcessEnv): string {
  const bases: Partial<Record<NodeJS.Platform, string>> = {
    darwin: join(homedir(), 'Library', 'Application Support'),
    win32: env.APPDATA || join(homedir(), 'AppData', 'Roaming'),
  };
  return join(bases[process.platform] ?? (env.XDG_CONFIG_HOME || join(homedir(), '.config')), 'quorvel-desktop');
}
