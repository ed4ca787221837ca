// Starts the language servers that the code workbench asks for, at most one for each session key, and ends them.
import { stat } from 'node:fs/promises';
import { dirname, resolve } from 'node:path';
import type {
  LanguageServerOps,
  LanguageServerStartArgs,
  LanguageServerStartResult,
  LanguageServerStatus,
} from '../../shared/bridge';
import { errorMessage } from '../../shared/errorMessage';
import { isWithin } from '../fs/pathScope';
import { type OpHandlers, textArg, type UntrustedArgs } from '../ops';
import { EXPECTED_GODOT_VERSION, type RuntimePaths } from '../runtimePaths';
import {
  detectLanguageProject,
  findGodotProjectRoot,
  findUnityProjectEntry,
  type LanguageProjectDetection,
} from './languageProject';
import {
  type BridgeOptions,
  bridgeStdioToWebSocket,
  bridgeTcpToWebSocket,
  getFreeTcpPort,
  ServerLife,
  spawnGodotLanguageServer,
} from './languageServerBridge';

export type LanguageRuntimes = Pick<RuntimePaths, 'resolveGodotBinary' | 'resolveOmniSharpLaunch'>;

/**
 * Stays in the map when its process dies by itself, so an entry does not prove that a server runs;
 * `life` has to be asked. `started` is filled for `auto` starts alone, so a session started by an
 * explicit id is replaced by the next `auto` start, even for the same project.
 */
interface Session {
  /** The project's folder. */
  folder: string;
  life: ServerLife;
  /** What the page was told, once the server runs. */
  started?: LanguageServerStartResult;
}

export class LanguageServerManager {
  /**
   * Asked again at each start and each status call, so a changed answer counts from the next call
   * on.
   */
  private readonly runtimes: LanguageRuntimes;
  private readonly pageOrigin: string;
  private readonly sessions = new Map<string, Session>();
  /** The latest operation of each session key. */
  private readonly turns = new Map<string, Promise<unknown>>();
  /** The session keys of queued stops: a start before them is cancelled. */
  private readonly calledOff: string[] = [];
  private disposed = false;

  constructor(runtimes: LanguageRuntimes, pageOrigin: string) {
    this.runtimes = runtimes;
    this.pageOrigin = pageOrigin;
  }

  readonly ops: OpHandlers<LanguageServerOps> = {
    status: () => this.status(),
    start: (args) => this.inTurn(args, (sessionKey) => this.start(sessionKey, args)),
    // Acts twice. At once it aborts what is running and marks the key, so that starts already in
    // line give up in `open`; in its turn it clears the mark and removes the session. With the
    // second half alone, a stop would wait behind a start that hangs.
    stop: (args) => {
      const key = textArg(args.sessionKey);
      this.calledOff.push(key);
      this.sessions.get(key)?.life.abort();
      return this.inTurn(args, async (sessionKey) => {
        // Removes one mark, not all marks of the key. With two stops in line the list holds the
        // key twice, and starts between the two stay cancelled after the first has run.
        this.calledOff.splice(this.calledOff.indexOf(sessionKey), 1);
        const session = this.sessions.get(sessionKey);
        // Awaited before the turn ends, so that the next start of this key does not overlap with
        // the old server.
        await session?.life.end();
        return { stopped: this.stop(sessionKey) };
      });
    },
    restart: (args) =>
      this.inTurn(args, (sessionKey) => {
        // Stopping first makes `auto` start anew too; otherwise `startFitting` would return the
        // server that is running.
        this.stop(sessionKey);
        return this.start(sessionKey, args);
      }),
  };

  status(): LanguageServerStatus {
    const godot = this.runtimes.resolveGodotBinary();
    const omniSharp = this.runtimes.resolveOmniSharpLaunch();
    return {
      godot: { available: godot !== null, binary: godot, expected_version: EXPECTED_GODOT_VERSION },
      csharp: { available: omniSharp !== null, omnisharp_root: omniSharp?.serverRoot ?? null },
    };
  }

  /** Ends the servers of projects in this folder, or below it. */
  async endWithin(folder: string): Promise<void> {
    // Does not take a turn, so it does not wait behind a start of the same key.
    const sessions = [...this.sessions.values()].filter((session) => isWithin(folder, session.folder));
    await Promise.all(sessions.map(({ life }) => life.end()));
  }

  /** The application ends: nothing may be started any more. */
  disposeAll(): void {
    // Set before the loop, so that operations still in line are refused in `open`. Deleting
    // entries while iterating over the keys of a Map is allowed.
    this.disposed = true;
    for (const sessionKey of this.sessions.keys()) this.stop(sessionKey);
  }

  /** One operation of a session key after another. */
  private inTurn<T>(args: { sessionKey?: unknown }, operation: (sessionKey: string) => Promise<T>): Promise<T> {
    const sessionKey = textArg(args.sessionKey);
    const run = () => operation(sessionKey);
    // `run` is given for success and for failure: a start that throws must not block the
    // operations behind it. The caller gets the same promise and so still sees the rejection of
    // its own operation.
    const turn = (this.turns.get(sessionKey) ?? Promise.resolve()).then(run, run);
    this.turns.set(sessionKey, turn);
    return turn;
  }

  private async start(
    sessionKey: string,
    args: UntrustedArgs<LanguageServerStartArgs>,
  ): Promise<LanguageServerStartResult> {
    const rootPath = textArg(args.rootPath);
    if (!sessionKey || !rootPath) throw new Error('sessionKey and rootPath are required');
    const root = resolve(rootPath);
    const serverId = textArg(args.serverId);
    const isThere = await isDirectory(root);
    // `auto` leaves before the stop below, because a running server may still fit. An explicit id
    // replaces the session in any case, even if the new start then fails.
    if (serverId === 'auto' && isThere) {
      const activeFilePath = typeof args.activeFilePath === 'string' ? args.activeFilePath : undefined;
      return this.startFitting(sessionKey, await detectLanguageProject(root, activeFilePath));
    }
    this.stop(sessionKey);
    if (!isThere) return failed(`Workspace folder does not exist: ${root}`);
    if (serverId === 'gdscript') return this.startGodot(sessionKey, root);
    if (serverId === 'csharp') return this.startCSharp(sessionKey, root);
    throw new Error(`Unsupported serverId: ${serverId}`);
  }

  /** Reuses the running server while it fits: engines write into the project at each start. */
  private async startFitting(
    sessionKey: string,
    project: LanguageProjectDetection,
  ): Promise<LanguageServerStartResult> {
    // Returns without touching the session: looking at a file of another kind does not end the
    // server.
    if (project.serverId === null) {
      return { started: false, websocketUrl: null, error: null, degraded: false, ...project };
    }
    const { serverId, projectRoot } = project;
    const running = this.sessions.get(sessionKey);
    // Compared with `false` because the expression is undefined when there is no session, and that
    // must not count as running.
    const { started } = running?.life.signal.aborted === false ? running : {};
    if (started?.serverId === serverId && started.projectRoot === projectRoot) return started;
    this.stop(sessionKey);
    const answer =
      serverId === 'gdscript'
        ? await this.startGodot(sessionKey, projectRoot)
        : await this.startCSharp(sessionKey, projectRoot);
    // The detected project is spread last, so a failed answer also tells which language and folder
    // it concerns.
    const result = { ...answer, ...project };
    // A start that failed has already removed its session, so no failure is kept for reuse.
    const session = this.sessions.get(sessionKey);
    if (session) session.started = result;
    return result;
  }

  private async startGodot(sessionKey: string, root: string): Promise<LanguageServerStartResult> {
    const projectRoot = await findGodotProjectRoot(root);
    if (!projectRoot) return failed('No project.godot found under the workspace root.');
    const godot = this.runtimes.resolveGodotBinary();
    if (!godot) {
      return failed('The Godot runtime was not found. Put the Godot editor into the "godot-runtime" resources folder.');
    }
    const port = await getFreeTcpPort();
    return this.open(sessionKey, projectRoot, { projectRoot }, (options) => {
      const end = spawnGodotLanguageServer(godot, projectRoot, port, options.life);
      // Whichever settles first decides: a crash fails the start without waiting for the port. A
      // later end of the process, after the bridge has won, no longer changes the result.
      return Promise.race([bridgeTcpToWebSocket(port, options), end]);
    });
  }

  private async startCSharp(sessionKey: string, root: string): Promise<LanguageServerStartResult> {
    const launch = this.runtimes.resolveOmniSharpLaunch();
    if (!launch) {
      return failed(
        'OmniSharp or the .NET SDK with MSBuild was not found. Put both into the "language-servers" resources folder.',
      );
    }
    const { solutionPath, projectPaths } = await findUnityProjectEntry(root);
    const projectFile = solutionPath ?? projectPaths[0];
    const cwd = projectFile ? dirname(projectFile) : root;
    // OmniSharp takes a solution or a folder, never a project file.
    const source = solutionPath ?? (projectFile ? cwd : null);
    const args = source ? [...launch.args, '-s', source] : launch.args;
    return this.open(sessionKey, cwd, { solutionPath, projectCount: projectPaths.length }, (options) =>
      bridgeStdioToWebSocket({ command: launch.command, args, cwd, env: launch.env }, options),
    );
  }

  /** The session stands before its server does, so that the end of the application reaches a server that starts. */
  private async open(
    sessionKey: string,
    folder: string,
    found: Partial<LanguageServerStartResult>,
    openBridge: (options: BridgeOptions) => Promise<string>,
  ): Promise<LanguageServerStartResult> {
    // Both checks come after the searches and the choice of a port, during which a stop or the end
    // of the application may have arrived. No await lies between them and the entry in the map, so
    // nothing can slip in between.
    if (this.disposed) throw new Error('The application is closing.');
    if (this.calledOff.includes(sessionKey)) return failed('The language server is not needed any more.');
    const life = new ServerLife();
    this.sessions.set(sessionKey, { folder, life });
    try {
      const websocketUrl = await openBridge({ pageOrigin: this.pageOrigin, life });
      return { started: true, websocketUrl, error: null, degraded: false, ...found };
    } catch (error) {
      // Aborts the life as well, so that a process whose port did not open does not stay behind.
      // The entry is still this start's own or already gone, since the starts of a key take turns.
      this.stop(sessionKey);
      return failed(errorMessage(error));
    }
  }

  /**
   * Gives the signal and does not wait for the process to end. The result tells whether the key
   * had a session.
   */
  private stop(sessionKey: string): boolean {
    this.sessions.get(sessionKey)?.life.abort();
    return this.sessions.delete(sessionKey);
  }
}

/**
 * `degraded` sets these failures apart from files that need no server.
 */
const failed = (error: string): LanguageServerStartResult => ({
  started: false,
  websocketUrl: null,
  error,
  degraded: true,
});

/**
 * Any error of `stat`, such as a missing permission, counts as no folder.
 */
const isDirectory = (path: string): Promise<boolean> =>
  stat(path).then(
    (stats) => stats.isDirectory(),
    () => false,
  );
