// The line terminals of the code workbench: every command runs in a shell process of its own, and only the folder in
// which it ends carries over to the next one. Sessions belong to no page and live until they are closed.
import type { ChildProcess } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { stat } from 'node:fs/promises';
import { resolve } from 'node:path';
import type { Readable } from 'node:stream';
import {
  BRIDGE_CHANNELS,
  type CodeTerminalEvent,
  type TerminalOps,
  type TerminalSessionView,
} from '../../shared/bridge';
import { errorCode } from '../../shared/errorCode';
import { isWithin } from '../fs/pathScope';
import { type OpHandlers, textArg } from '../ops';
import { endWithHost } from '../programs/endWithHost';
import { killProcessTree } from '../programs/killProcessTree';
import { startProgram } from '../programs/startProgram';
import type { PageSender } from '../shell/shell';
import { buildInvocation } from './commandInvocation';
import { CommandOutput, type CommandReport, sentinelToken } from './commandOutput';
import { assertWorksIn, BASH_MISSING } from './shellRefusals';
import { TerminalLog } from './terminalLog';

/**
 * A session outlasts its commands: `run` marks it busy, `start` gives it a child, and `finish`
 * clears both.
 */
interface TerminalSession {
  id: string;
  shellType: string;
  /** Of the next command. */
  cwd: string;
  log: TerminalLog;
  /**
   * Set before there is a child, since `start` first has to look at the folder.
   */
  busy: boolean;
  child: ChildProcess | null;
  /** The page that ran the last command. */
  sender: PageSender | null;
}

/**
 * Defaults to the running system; tests pass another platform, environment or way to start
 * programs.
 */
interface TerminalManagerOptions {
  platform?: NodeJS.Platform;
  env?: NodeJS.ProcessEnv;
  spawnFn?: typeof startProgram;
}

export class TerminalManager {
  /**
   * By id. A session that is no longer in here counts as closed, which `start` checks before it
   * spawns.
   */
  private readonly sessions = new Map<string, TerminalSession>();
  private readonly platform: NodeJS.Platform;
  private readonly env: NodeJS.ProcessEnv;
  private readonly spawn: typeof startProgram;
  private counter = 0;

  constructor({ platform = process.platform, env = process.env, spawnFn = startProgram }: TerminalManagerOptions = {}) {
    this.platform = platform;
    this.env = env;
    this.spawn = spawnFn;
  }

  readonly ops: OpHandlers<TerminalOps> = {
    terminalCreate: ({ cwd, shellType }) => this.create(textArg(cwd), textArg(shellType)),
    terminalList: () => ({ sessions: [...this.sessions.values()].map(toView) }),
    terminalSnapshot: ({ sessionId }) => {
      const { log, cwd, busy } = this.require(sessionId);
      return { lines: log.snapshot(), cwd, busy };
    },
    // Settles once the shell has started or failed to; the end comes as a `done` event. A command
    // that could not be started still counts as accepted.
    terminalRun: async ({ sessionId, command }, page) => ({
      accepted: await this.run(this.require(sessionId), textArg(command).trim(), page),
    }),
    // Only asks the processes to end. The session stays busy until the child's `close` event.
    terminalInterrupt: ({ sessionId }) => {
      const session = this.require(sessionId);
      if (!session.child) return { interrupted: false };
      this.kill(session);
      session.log.push({ kind: 'system', text: '^C' });
      return { interrupted: true };
    },
    terminalClear: ({ sessionId }) => {
      this.require(sessionId).log.clear();
      return { cleared: true };
    },
    terminalDispose: ({ sessionId }) => {
      // Not `require`: closing a session that is already gone answers `false` instead of throwing.
      const session = this.sessions.get(textArg(sessionId));
      if (!session) return { disposed: false };
      this.kill(session);
      return { disposed: this.sessions.delete(session.id) };
    },
  };

  /** Ends the commands that run in this folder, or below it. */
  endWithin(folder: string): void {
    // While a command runs, `cwd` is the folder it started in, wherever it has moved since. The
    // sessions themselves stay open.
    for (const session of this.sessions.values()) if (isWithin(folder, session.cwd)) this.kill(session);
  }

  disposeAll(): void {
    for (const session of this.sessions.values()) this.kill(session);
    this.sessions.clear();
  }

  private async create(folder: string, shellType: string): Promise<TerminalSessionView> {
    const cwd = resolve(folder);
    if (!(await isDirectory(cwd))) throw unavailable(folder);
    this.counter += 1;
    // The log's callbacks look up `sender` at each call, so lines go to the page that ran the
    // latest command. The third session gets an id such as `term_3_` and the time in base 36.
    const session: TerminalSession = {
      id: `term_${this.counter}_${Date.now().toString(36)}`,
      shellType: shellType || (this.platform === 'win32' ? 'powershell' : 'bash'),
      cwd,
      log: new TerminalLog(
        (line) => emit(session, { sessionId: session.id, kind: 'line', line }),
        async () => session.sender?.caughtUp(),
      ),
      busy: false,
      child: null,
      sender: null,
    };
    this.sessions.set(session.id, session);
    return toView(session);
  }

  private require(sessionId: unknown): TerminalSession {
    const id = textArg(sessionId);
    const session = this.sessions.get(id);
    if (!session) throw new Error(`Unknown terminal session: ${id}`);
    return session;
  }

  private async run(session: TerminalSession, command: string, page: PageSender): Promise<boolean> {
    if (command === '') return false;
    if (session.busy) {
      session.log.push({ kind: 'system', text: 'A command is already running — interrupt it first.' });
      return false;
    }
    // Before the input line is logged, so that this page receives it.
    session.sender = page;
    // Set before the first `await`, so that a second command arriving meanwhile is refused.
    session.busy = true;
    session.log.push({ kind: 'input', text: command });
    try {
      await this.start(session, command);
    } catch (error) {
      // Some failures, such as a command line that is too long, are thrown at once.
      session.log.push({ kind: 'stderr', text: String((error as Error).message) });
      // A failed spawn carries a negative `errno`, which is shown as the exit code. Errors thrown
      // by `start` itself have none, so no exit line follows their message.
      finish(session, (error as NodeJS.ErrnoException).errno ?? null);
    }
    return true;
  }

  private async start(session: TerminalSession, command: string): Promise<void> {
    // Deleted since the last command. The system would say that there is no such shell.
    if (!(await isDirectory(session.cwd))) throw unavailable(session.cwd);
    assertWorksIn(session.shellType, session.cwd, this.platform);
    // It may have been closed during the check of the folder. A child started now would belong to
    // no listed session, and `disposeAll` could not reach it.
    if (!this.sessions.has(session.id)) throw new Error('This terminal has been closed.');
    // New for each command, so that output which merely looks like a report is not taken for one.
    // Without its dashes it has 32 hex digits.
    const nonce = randomUUID().replaceAll('-', '');
    const { program, args, verbatim } = buildInvocation(session.shellType, command, nonce, {
      platform: this.platform,
      env: this.env,
    });
    const child = this.spawn(program, args, {
      cwd: session.cwd,
      env: this.env,
      windowsHide: true,
      windowsVerbatimArguments: verbatim,
      // The leader of a process group, which can be ended as a whole.
      detached: this.platform !== 'win32',
    });
    session.child = child;
    endWithHost(child);

    // Stays undefined when the shell ends before it can report, as after `exit 3` in `cmd`.
    let report: CommandReport | undefined;
    const outputs = (['stdout', 'stderr'] as const).map((kind) => {
      const output = new CommandOutput({
        token: sentinelToken(nonce),
        onLine: (text) => session.log.push({ kind, text }),
        onReport: (latest) => {
          report = latest;
        },
      });
      // The encoding is set on the stream, which holds back the bytes of an incomplete character
      // until the next chunk.
      child[kind]
        ?.setEncoding('utf8')
        .on('data', (chunk: string) => readAtHalfSpeed(child[kind], () => output.push(chunk)));
      return output;
    });
    // Only adds the message; the `close` handler finishes the session.
    child.on('error', (error) => {
      const lacksBash = this.platform === 'win32' && session.shellType === 'bash' && errorCode(error) === 'ENOENT';
      session.log.push({ kind: 'stderr', text: lacksBash ? BASH_MISSING : error.message });
    });
    // `close` comes after both streams have ended, unlike `exit`, so no output is still on its
    // way.
    child.on('close', async (code) => {
      for (const output of outputs) output.flush();
      // A command can delete the folder in which it ends; the session then keeps the one before.
      if (report && (await isDirectory(report.cwd))) session.cwd = report.cwd;
      // A reported 0 counts as well; only without a report does the code of the process stand in,
      // which is `null` after a signal.
      finish(session, report?.exitCode ?? code);
    });
  }

  /**
   * Does nothing for an idle session. The fields stay as they are, because `finish` resets them
   * once the child has closed.
   */
  private kill({ child }: TerminalSession): void {
    if (child) killProcessTree(child, { platform: this.platform, start: this.spawn });
  }
}

/**
 * Throttles: pauses after each chunk for as long as it took, so that endless output leaves the host half of its time.
 */
function readAtHalfSpeed(output: Readable | null, readPiece: () => void): void {
  // If reading a chunk takes 4 ms, the stream then rests for about 4 ms.
  const startedAt = performance.now();
  readPiece();
  output?.pause();
  setTimeout(() => output?.resume(), performance.now() - startedAt);
}

const unavailable = (folder: string): Error => new Error(`Working directory not available: ${folder}`);

const toView = ({ id, shellType, cwd, busy }: TerminalSession): TerminalSessionView => ({ id, shellType, cwd, busy });

/**
 * Any failure of `stat`, such as a missing path or a denied one, counts as no folder.
 */
const isDirectory = (path: string): Promise<boolean> =>
  stat(path).then(
    (found) => found.isDirectory(),
    () => false,
  );

/**
 * Without a sender the event is dropped; the log still keeps its lines.
 */
const emit = ({ sender }: TerminalSession, event: CodeTerminalEvent): void =>
  sender?.send(BRIDGE_CHANNELS.codeTerminalEvent, event);

/**
 * The log is flushed before `done` goes out, because lines still waiting for their turn would
 * otherwise reach the page after the end of their command. Neither 0 nor `null` gets an exit line.
 */
function finish(session: TerminalSession, exitCode: number | null): void {
  session.child = null;
  session.busy = false;
  if (exitCode) session.log.push({ kind: 'system', text: `exit ${exitCode}` });
  session.log.flush();
  emit(session, { sessionId: session.id, kind: 'done', exitCode, cwd: session.cwd });
}
