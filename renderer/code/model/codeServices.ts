// What the workbench needs of the machine. Each has a form that goes through the host, and one that lives in the page for
// a code folder without a place on the disk.
import type {
  FsDirectoryEntry,
  FsStat,
  LanguageServerStartArgs,
  LanguageServerStartResult,
  LanguageServerStatus,
  PtyShell,
  TerminalLine,
  TerminalSessionView,
  TerminalSnapshot,
  WorkbenchStatus,
} from '../../../shared/bridge';
import type { CodeWorkspaceState } from './codeWorkspaceState';
import type { ProjectCodeGraph } from './projectCodeGraph';

/** The files below one code folder. Every operation fails with a message that says why; some are codes. */
export interface ExplorerFileSystem {
  getRoot(): Promise<string>;
  createEntry(path: string, kind: 'file' | 'folder'): Promise<void>;
  /** Never overwrites. */
  renameEntry(oldPath: string, newPath: string): Promise<void>;
  readFile(path: string): Promise<string>;
  /** The bytes that `readFile` decodes. */
  readBytes(path: string): Promise<Uint8Array<ArrayBuffer>>;
  writeFile(path: string, text: string): Promise<void>;
  listDir(path: string): Promise<FsDirectoryEntry[]>;
  mkdir(path: string): Promise<void>;
  rename(oldPath: string, newPath: string): Promise<void>;
  delete(path: string): Promise<void>;
  exists(path: string): Promise<boolean>;
  stat(path: string): Promise<FsStat>;
  writeBytes(path: string, bytes: Uint8Array): Promise<void>;
  /** Many files at once, by their paths from the code folder. What can't be reached counts as missing. */
  statFiles(paths: readonly string[]): Promise<FsStat[]>;
  /** The same; null for what can't be read. */
  readFiles(paths: readonly string[]): Promise<(Uint8Array<ArrayBuffer> | null)[]>;
}

export type CodeTerminalSession = Pick<TerminalSessionView, 'id' | 'shellType' | 'cwd'>;

export type LineTerminalEvent =
  | { sessionId: string; kind: 'line'; line: TerminalLine }
  | { sessionId: string; kind: 'done'; exitCode: number | null; cwd: string };

/** A terminal of one code folder that runs each command to its end and gives its output in lines. */
export interface CodeTerminal {
  createSession(shellType: PtyShell): Promise<CodeTerminalSession>;
  listSessions(): Promise<CodeTerminalSession[]>;
  runCommand(sessionId: string, command: string): Promise<void>;
  interrupt(sessionId: string): Promise<void>;
  clear(sessionId: string): Promise<void>;
  disposeSession(sessionId: string): Promise<void>;
  snapshot(sessionId: string): Promise<TerminalSnapshot>;
  subscribe(sessionId: string, listener: (event: LineTerminalEvent) => void): () => void;
}

/** Names the workbench of one plugin in one project. */
export interface CodeWorkspaceScope {
  projectId: string;
  pluginType: string;
  legacyWorkChannelId?: string;
}

/** How people left each workbench. */
export interface CodeWorkspaceStates {
  /** null when nothing is stored, or nothing of it can be read. */
  load(scope: CodeWorkspaceScope): Promise<CodeWorkspaceState | null>;
  /** Never fails because of the disk: answers whether it has been written. */
  save(scope: CodeWorkspaceScope, state: CodeWorkspaceState): Promise<boolean>;
}

/** The separately built workbench program. */
export interface CodeWorkbench {
  status(): Promise<WorkbenchStatus>;
  launch(rootPath: string): Promise<{ launched: boolean; error?: string }>;
}

/** The language server of a project plugin. */
export interface LanguageSession
  extends Pick<CodeWorkspaceScope, 'projectId' | 'pluginType'>,
    Pick<LanguageServerStartArgs, 'serverId' | 'rootPath' | 'activeFilePath'> {}

export interface LanguageServerService {
  status(): Promise<LanguageServerStatus>;
  /** Replaces the server that the project plugin has. */
  startSession(session: LanguageSession): Promise<LanguageServerStartResult>;
  stopSession(session: Pick<LanguageSession, 'projectId' | 'pluginType'>): Promise<void>;
}

/** A code folder in the workbench of a project's plugin. */
export interface CodeFolder extends CodeWorkspaceScope {
  rootPath: string;
}

/** A text in place of a file's own; the path is relative to the code folder. */
interface SourceOverlay {
  path: string;
  content: string;
}

/** Sums up code folders for the code agent. */
export interface CodeGraph {
  /** Unsaved texts override their files. Open files are included in any case. Never fails. */
  build(
    folder: CodeFolder & { overlays?: readonly SourceOverlay[]; openPaths?: readonly string[] },
  ): Promise<ProjectCodeGraph>;
  /**
   * Those of the given files (relative to the folder) for which the graph with this version is stale: they differ from
   * it, with these unsaved texts in place of their own. All of them, if it is the graph of another folder; none of the
   * files that it doesn't have, nor of a graph from before a restart.
   */
  findChanged(
    folder: CodeFolder & { graphVersion: number; paths: readonly string[]; overlays?: readonly SourceOverlay[] },
  ): Promise<string[]>;
  /** Drops the cache of these files (relative to the folder), or of all. */
  invalidate(folder: CodeFolder, paths?: readonly string[]): Promise<void>;
}
