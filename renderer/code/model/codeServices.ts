// What the workbench needs of the machine. Each has a form that goes through the host, and one that lives in the page for
// a code folder without a place on the disk.

/** The files below one code folder. Every operation fails with a message that says why; some are codes. */
export interface ExplorerFileSystem {
  getRoot(): Promise<string>;
  createEntry(path: string, kind: 'file' | 'folder'): Promise<void>;
  /** Never overwrites. */
  renameEntry(oldPath: string, newPath: string): Promise<void>;
  readFile(path: string): Promise<string>;
  writeFile(path: string, text: string): Promise<void>;
  listDir(path: string): Promise<{ path: string; name: string; kind: 'file' | 'directory' }[]>;
  mkdir(path: string): Promise<void>;
  rename(oldPath: string, newPath: string): Promise<void>;
  delete(path: string): Promise<void>;
  exists(path: string): Promise<boolean>;
  stat(path: string): Promise<{
    exists: boolean;
    isDirectory: boolean;
    isFile: boolean;
    size: number;
    modifiedAtMs: number;
  }>;
  writeBytes(path: string, bytes: Uint8Array): Promise<void>;
}

export type ShellType = 'powershell' | 'cmd' | 'bash';

export interface CodeTerminalSession {
  id: string;
  shellType: ShellType;
  cwd: string;
}

export interface TerminalLine {
  kind: 'input' | 'stdout' | 'stderr' | 'system';
  text: string;
}

export type LineTerminalEvent =
  | { sessionId: string; kind: 'line'; line: TerminalLine }
  | { sessionId: string; kind: 'done'; exitCode: number | null; cwd: string };

/** A terminal of one code folder that runs each command to its end and gives its output in lines. */
export interface CodeTerminal {
  createSession(shellType: ShellType): Promise<CodeTerminalSession>;
  listSessions(): Promise<CodeTerminalSession[]>;
  runCommand(sessionId: string, command: string): Promise<void>;
  interrupt(sessionId: string): Promise<void>;
  clear(sessionId: string): Promise<void>;
  disposeSession(sessionId: string): Promise<void>;
  snapshot(sessionId: string): Promise<{ lines: TerminalLine[]; cwd: string; busy: boolean }>;
  subscribe(sessionId: string, listener: (event: LineTerminalEvent) => void): () => void;
}

/** Names the workbench of one plugin in one project. */
export interface CodeWorkspaceScope {
  projectId: string;
  pluginType: string;
  legacyWorkChannelId?: string;
}
