import type { ChildProcess } from 'node:child_process';
import { closeSync, existsSync, mkdirSync, openSync, readFileSync, readlinkSync, rmSync, writeFileSync } from 'node:fs';
import { connect } from 'node:net';
import { dirname, join } from 'node:path';
import type { Readable, Writable } from 'node:stream';
import { setTimeout as pause } from 'node:timers/promises';
import { errorCode } from '../../shared/errorCode';
import { replace, retryReading } from '../fs/retry';
import { isRecord, recordArg } from '../ops';
import { startProgram } from '../programs/startProgram';
import { StartFailure } from '../startFailure';
import { DevToolsPipe } from './devtoolsPipe';

interface BrowserOptions {
  program: string;
  profileDir: string;
  /** No window is ever shown. */
  hidden: boolean;
  /** Pages in the background keep their full speed. */
  unthrottled: boolean;
  /** Opens a DevTools port as well; it stands in the profile's file `DevToolsActivePort`. */
  devToolsPort: boolean;
  firstPage: string;
  width: number;
  height: number;
}

type Preferences = { readonly [name: string]: unknown };

/** What an application window needs of the browser's settings. */
const PREFERENCES: Preferences = {
  credentials_enable_service: false,
  profile: { password_manager_enabled: false, password_manager_leak_detection: false },
  autofill: { credit_card_enabled: false, profile_enabled: false },
  translate: { enabled: false },
  // The browser's own notice of a download would cover the page, which shows one itself.
  download_bubble: { partial_view_enabled: false },
  // Title bar, dialogs and the first moment of a window are dark, as the application is.
  browser: { theme: { color_scheme: 2, color_scheme2: 2 } },
  // No preconnects: even a frame without access to the network could make them.
  net: { network_prediction_options: 2 },
};

const UNUSED_FEATURES = [
  'Translate',
  'BackForwardCache',
  'MediaRouter',
  // A process for the next page, which an application window doesn't open.
  'SpareRendererForSitePerProcess',
  // Pages for the address bar, which an application window doesn't have; they would start before the application's own.
  'WebUIOmniboxPopup',
  'WebUIOmniboxAimPopup',
];

/** A browser that was told to end gets this long to write its profile. */
const FAREWELL_MS = 3_000;
/** A browser that listens does so within seconds, also on a slow computer. */
const LONGEST_START_MS = 60_000;
/** The browser's complaint where a company's policy forbids remote debugging. */
const FORBIDDEN = /remote debugging is disallowed/i;
/**
 * The browser's complaint when it can't write its profile or temporary files. It then exits as if the profile were in
 * use.
 */
const NOT_LOCKED = /failed to create a ProcessSingleton/i;
/** An orphaned browser, whose application was killed, ends by itself within this time. */
const ORPHAN_MS = 10_000;

/** The browser in its own process, with its DevTools on the other end of a pipe: when the pipe ends, it ends. */
export class BrowserProcess {
  readonly devtools: DevToolsPipe;
  /** Settles when the browser listens; fails with the reason why it could not start. */
  readonly ready: Promise<unknown>;
  private readonly child: ChildProcess;
  private readonly options: BrowserOptions;
  private readonly ended: Promise<void>;

  private constructor(options: BrowserOptions, child: ChildProcess) {
    this.options = options;
    this.child = child;
    this.devtools = new DevToolsPipe(child.stdio[3] as Writable, child.stdio[4] as Readable);
    this.ended = new Promise((resolve) => {
      child.once('exit', () => resolve());
      child.once('error', () => resolve());
    });
    const failure = startFailure(child);
    // The pipe closes before the process tells why it has ended.
    this.ready = Promise.race([this.devtools.browser.send('Browser.getVersion').catch(() => failure), failure]);
    // A browser that is left running would block the profile for the next start.
    this.ready.catch(() => this.kill());
  }

  /** Starts the browser before anything else gets to run, unless its profile is still in use. */
  static async launch(options: BrowserOptions): Promise<BrowserProcess> {
    await waitForProfile(options.profileDir);
    removeStaleLocks(options.profileDir);
    await writePreferences(options.profileDir);
    const child = startProgram(options.program, switches(options), {
      stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
      // Ctrl+C in the terminal is the application's to answer, and should that be killed, the browser still writes its
      // profile. Wine gives a detached program no pipes.
      detached: !process.env.WINEHOMEDIR,
    });
    return new BrowserProcess(options, child);
  }

  get pid(): number {
    return this.child.pid ?? 0;
  }

  onEnded(listener: () => void): void {
    void this.ended.then(listener);
  }

  /** A window without tabs or address bar comes only from a second command, which hands it over to this browser. */
  openWindow(page: string): void {
    const { program, profileDir } = this.options;
    const child = startProgram(program, [`--user-data-dir=${profileDir}`, ...sandboxSwitches(), `--app=${page}`], {
      stdio: 'ignore',
    });
    child.on('error', (error) => console.warn('A window could not be opened.', error));
  }

  /** Ends the browser in order, so that cookies and storage are on disk afterwards. */
  async close(): Promise<void> {
    this.devtools.browser.tell('Browser.close');
    const ended = await Promise.race([this.ended.then(() => true), pause(FAREWELL_MS, false, { ref: false })]);
    if (!ended) this.kill();
  }

  kill(): void {
    this.child.kill('SIGKILL');
  }
}

/** Rejects when the browser can't be used, and never resolves. */
function startFailure(child: ChildProcess): Promise<never> {
  let complaints = '';
  child.stderr?.on('error', () => {});
  return new Promise((_, reject) => {
    child.stderr?.on('data', (chunk: Buffer) => {
      complaints = (complaints + chunk.toString()).slice(-2_000);
      if (FORBIDDEN.test(complaints)) reject(new StartFailure('browserForbidden'));
    });
    // Does nothing once the browser listens: `ready` is settled by then.
    setTimeout(() => reject(new StartFailure('browserSilent')), LONGEST_START_MS).unref();
    child.once('error', reject);
    child.once('exit', (code) => {
      // A second browser hands its window over to the first and leaves.
      const inUse = (code === 0 || code === 21) && !NOT_LOCKED.test(complaints);
      reject(
        inUse ? new StartFailure('profileInUse') : new Error(`The browser could not start.\n${complaints.trim()}`),
      );
    });
  });
}

function switches(options: BrowserOptions): string[] {
  const { profileDir, hidden, unthrottled, devToolsPort, firstPage, width, height } = options;
  return [
    '--remote-debugging-pipe',
    ...(devToolsPort ? ['--remote-debugging-port=0'] : []),
    `--user-data-dir=${profileDir}`,
    '--no-first-run',
    '--no-default-browser-check',
    '--disable-background-networking',
    '--disable-component-update',
    '--disable-sync',
    `--disable-features=${UNUSED_FEATURES.join()}`,
    '--hide-crash-restore-bubble',
    '--password-store=basic',
    '--class=quorvel-desktop',
    ...(hidden ? ['--headless=new', '--mute-audio'] : []),
    // Software rendering of 3D, as hidden windows have it anyway: a fallback for computers without a graphics card.
    ...(process.platform === 'linux' ? ['--enable-unsafe-swiftshader'] : []),
    ...(unthrottled
      ? [
          '--disable-background-timer-throttling',
          '--disable-renderer-backgrounding',
          '--disable-backgrounding-occluded-windows',
        ]
      : []),
    ...sandboxSwitches(),
    `--window-size=${width},${height}`,
    `--app=${firstPage}`,
  ];
}

/** Chromium refuses to run as root inside its sandbox. Users aren't root. */
const sandboxSwitches = () => (process.getuid?.() === 0 ? ['--no-sandbox'] : []);

/** Before each start: the browser reads them only then. */
async function writePreferences(profileDir: string): Promise<void> {
  const file = join(profileDir, 'Default', 'Preferences');
  try {
    const present = existsSync(file) ? await retryReading(async () => readFileSync(file, 'utf8')) : '';
    const wanted = JSON.stringify(withAll(parsePreferences(present), PREFERENCES));
    if (wanted === present) return;
    mkdirSync(dirname(file), { recursive: true, mode: 0o700 });
    const draft = `${file}.quorvel`;
    writeFileSync(draft, wanted);
    await replace(draft, file);
  } catch (error) {
    console.warn('The browser keeps the settings that it had.', error);
  }
}

/** Damaged ones count as none, as they do for the browser. */
function parsePreferences(text: string): Preferences {
  try {
    return recordArg(JSON.parse(text));
  } catch {
    return {};
  }
}

function withAll(present: Preferences, wanted: Preferences): Preferences {
  const merged = Object.entries(wanted).map(([name, value]) => [
    name,
    isRecord(value) ? withAll(recordArg(present[name]), value) : value,
  ]);
  return { ...present, ...Object.fromEntries(merged) };
}

/** An orphaned browser may still be writing its profile. */
async function waitForProfile(profileDir: string): Promise<void> {
  for (let waited = 0; await isInUse(profileDir); waited += 100) {
    if (waited >= ORPHAN_MS) throw new StartFailure('profileInUse');
    await pause(100);
  }
}

/**
 * Stale locks are left by a browser that was killed, save on Windows. The next one would refuse to start when the
 * computer's name has changed since, or end whichever browser has got the old process id.
 */
function removeStaleLocks(profileDir: string): void {
  if (process.platform === 'win32') return;
  for (const name of ['SingletonLock', 'SingletonSocket', 'SingletonCookie'])
    rmSync(join(profileDir, name), { force: true });
}

/** A browser that is alive listens on the socket to which its profile links; on Windows it keeps others from a file. */
async function isInUse(profileDir: string): Promise<boolean> {
  if (process.platform === 'win32') return isLocked(join(profileDir, 'lockfile'));
  const socketPath = linkedSocket(profileDir);
  if (!socketPath) return false;
  return new Promise((resolve) => {
    const socket = connect(socketPath);
    socket.once('connect', () => {
      socket.destroy();
      resolve(true);
    });
    socket.once('error', () => resolve(false));
  });
}

function isLocked(file: string): boolean {
  try {
    closeSync(openSync(file, 'r+'));
    return false;
  } catch (error) {
    return errorCode(error) !== 'ENOENT';
  }
}

function linkedSocket(profileDir: string): string | null {
  try {
    return readlinkSync(join(profileDir, 'SingletonSocket'));
  } catch {
    return null;
  }
}
