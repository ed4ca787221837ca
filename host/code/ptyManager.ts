// The interactive shells of the code workbench's terminal panel. A session belongs to the page that created it; it
// outlives that page's reloads and ends with its window.
import { stat } from 'node:fs/promises';
import { resolve } from 'node:path';
import {
  BRIDGE_CHANNELS,
  type CodeTerminalEvent,
  type PtyOps,
  type PtySessionView,
  type PtyShell,
} from '../../shared/bridge';
import { isWithin } from '../fs/pathScope';
import { type OpHandlers, textArg, type UntrustedArgs } from '../ops';
import type { PageSender } from '../shell/shell';
import { findGitBash } from './gitBash';
import { startPty } from './ptyProcess';
import { PtySession, terminalSize } from './ptySession';
import { assertWorksIn, BASH_MISSING } from './shellRefusals';

/**
 * Makes the prompt report the last exit code and the working directory. Passed as a command, since many computers
 * forbid script files.
 */
const POWERSHELL_SETUP =
  '$global:QuorvelOriginalPrompt = (Get-Command prompt).ScriptBlock; function global:prompt { $ok = $?; ' +
  '$code = if ($ok) { 0 } elseif ($LASTEXITCODE) { $LASTEXITCODE } else { 1 }; ' +
  "[Console]::Write(([char]27) + ']633;QUORVEL;' + $code + ';' + (Get-Location).Path + ([char]7)); " +
  '& $global:QuorvelOriginalPrompt }';

/**
 * What the start command of a shell depends on.
 */
interface ShellPlace {
  windows: boolean;
  env: NodeJS.ProcessEnv;
  /** The file that does the same for bash. */
  bashSetup: string;
}

/** The command that starts each shell. */
const SHELLS: Record<PtyShell, (place: ShellPlace) => [program: string, ...args: string[]]> = {
  // `-NoExit` keeps the shell open for input after the setup command has run.
  powershell: ({ windows }) => [
    windows ? 'powershell.exe' : 'powershell',
    '-NoLogo',
    '-NoExit',
    '-Command',
    POWERSHELL_SETUP,
  ],
  // Gets no setup, so nothing here makes it report exit codes or folders.
  cmd: ({ windows }) => [windows ? 'cmd.exe' : 'cmd'],
  bash: ({ windows, env, bashSetup }) => {
    if (!windows) return ['bash', '--rcfile', bashSetup];
    // Searched anew at each start, so a Git installed meanwhile is found without a restart.
    const gitBash = findGitBash(env);
    // Another bash may be that of WSL, where the file has another path.
    return gitBash ? [gitBash, '--rcfile', bashSetup.replaceAll('\\', '/')] : ['bash.exe'];
  },
};

/**
 * Looks at own keys only: `constructor` is inherited by the table and must not pass as a shell.
 */
const isShell = (name: string): name is PtyShell => Object.hasOwn(SHELLS, name);

interface PtyManagerOptions {
  bashSetup: string;
  platform?: NodeJS.Platform;
  /**
   * Used only to look for Git's bash. `startPty` takes the shell's environment from `process.env`
   * itself.
   */
  env?: NodeJS.ProcessEnv;
  start?: typeof startPty;
}

/**
 * Checks what a page asks for, starts the shell and keeps its session until it is disposed.
 * Everything that concerns one session goes through `require`, which ties it to its page.
 */
export class PtyManager {
  /**
   * By session id. A shell that ends by itself keeps its entry, so its last output can still be
   * read; only `dispose` removes it.
   */
  private readonly sessions = new Map<string, { session: PtySession; owner: PageSender }>();
  private readonly bashSetup: string;
  private readonly platform: NodeJS.Platform;
  private readonly env: NodeJS.ProcessEnv;
  private readonly start: typeof startPty;

  constructor({ bashSetup, platform = process.platform, env = process.env, start = startPty }: PtyManagerOptions) {
    this.bashSetup = bashSetup;
    this.platform = platform;
    this.env = env;
    this.start = start;
  }

  /**
   * Arguments arrive unchecked from the page. `ptyCreate` and `ptySnapshot` reject their promise
   * on failure, the others throw at once.
   */
  readonly ops: OpHandlers<PtyOps> = {
    ptyCapabilities: () => ({ supported: true }),
    ptyCreate: (args, page) => this.create(args, page),
    ptyList: ({ root }, page) => this.list(resolve(textArg(root)), page),
    ptySnapshot: async ({ id }, page) => {
      await this.require(id, page).settled();
      // It may have been disposed meanwhile.
      return this.require(id, page).snapshot();
    },
    ptyWrite: ({ id, data }, page) => this.change(id, page, (session) => session.write(textArg(data))),
    ptyResize: ({ id, cols, rows }, page) => this.change(id, page, (session) => session.resize(cols, rows)),
    ptyRename: ({ id, name }, page) => this.change(id, page, (session) => session.rename(textArg(name))),
    ptyClear: ({ id }, page) => this.change(id, page, (session) => session.clear()),
    ptyDispose: ({ id }, page) => this.change(id, page, (session) => this.dispose(session.id)),
    ptyAck: ({ id, sequence }, page) => this.change(id, page, (session) => session.acknowledge(sequence)),
  };

  /** Ends the shells that were started in this folder, or below it. */
  endWithin(folder: string): void {
    this.disposeEach(({ root }) => isWithin(folder, root));
  }

  disposeAll(): void {
    this.disposeEach(() => true);
  }

  private disposeEach(isMeant: (session: PtySession) => boolean): void {
    // Goes through a copy, since `dispose` deletes from the map. An error in one session is logged
    // and does not keep the others from being ended.
    for (const [id, { session }] of [...this.sessions]) {
      try {
        if (isMeant(session)) this.dispose(id);
      } catch (error) {
        console.error('A terminal could not be ended:', error);
      }
    }
  }

  private async create(
    args: UntrustedArgs<{ root: string; shell: string; cols: number; rows: number }>,
    page: PageSender,
  ): Promise<PtySessionView> {
    const root = resolve(textArg(args.root));
    // A path that does not exist already fails in `stat`, with its own ENOENT error.
    if (!(await stat(root)).isDirectory()) throw new Error('Working directory unavailable');
    const windows = this.platform === 'win32';
    // An empty name stands for the platform's default shell.
    const shell = textArg(args.shell) || (windows ? 'powershell' : 'bash');
    // Must come before the lookup in `SHELLS`, which has an entry only for the known names.
    if (!isShell(shell)) throw new Error('Unsupported shell');
    assertWorksIn(shell, root, this.platform);
    const [program, ...shellArgs] = SHELLS[shell]({ windows, env: this.env, bashSetup: this.bashSetup });

    // Process and session get the same size, so that the shell's idea of the screen agrees with
    // the session's from the start.
    const size = terminalSize(args);
    const process = await this.start({ program, args: shellArgs, cwd: root, ...size }).catch((error: unknown) => {
      // Only when bash was wanted on Windows and Git's is absent does the advice replace the
      // error, which stays attached as the cause. Any other failure is passed on as it is.
      throw windows && shell === 'bash' && !findGitBash(this.env) ? new Error(BASH_MISSING, { cause: error }) : error;
    });
    const send = (event: CodeTerminalEvent) => page.send(BRIDGE_CHANNELS.codeTerminalEvent, event);
    const session = new PtySession({ root, shell, process, size, send });
    const { id } = session;
    this.sessions.set(id, { session, owner: page });
    // May run long after the session was closed by hand; `dispose` ignores an id it no longer
    // knows.
    page.onDestroyed(() => this.dispose(id));
    // The window may have closed while the shell was starting.
    if (page.isDestroyed()) this.dispose(id);
    return session.view();
  }

  private list(root: string, page: PageSender): PtySessionView[] {
    // Compares the starting folder exactly, so sessions started in a subfolder are left out, and
    // those of other pages too.
    return [...this.sessions.values()]
      .filter(({ session, owner }) => owner.id === page.id && session.root === root)
      .map(({ session }) => session.view());
  }

  private require(id: unknown, page: PageSender): PtySession {
    const found = this.sessions.get(textArg(id));
    // An unknown id gives undefined here, which equals no page's id. It therefore ends in the same
    // error as a session of another page.
    if (found?.owner.id !== page.id) throw new Error('Terminal session unavailable');
    return found.session;
  }

  private change(id: unknown, page: PageSender, change: (session: PtySession) => void): { ok: true } {
    // Runs synchronously: if the check or the change throws, the caller gets the error instead of
    // `ok`.
    change(this.require(id, page));
    return { ok: true };
  }

  private dispose(id: string): void {
    const found = this.sessions.get(id);
    // Removed before it is ended, so the session can no longer be reached even if ending it
    // throws, and a second call does nothing.
    this.sessions.delete(id);
    found?.session.dispose();
  }
}
