import type { NoArgs, Op } from './op';

// Pseudo-terminals

export type PtyShell = 'powershell' | 'cmd' | 'bash';

interface PtyCreateArgs {
  root: string;
  /** Absent or empty: the system's default. */
  shell?: PtyShell | '';
  /** Absent: 80 columns and 24 rows. */
  cols?: number;
  rows?: number;
}
interface PtyListArgs {
  root: string;
}
interface PtySessionArgs {
  id: string;
}
interface PtyWriteArgs {
  id: string;
  data: string;
}
interface PtyResizeArgs {
  id: string;
  cols: number;
  rows: number;
}
interface PtyRenameArgs {
  id: string;
  name: string;
}
interface PtyAckArgs {
  id: string;
  sequence: number;
}

export interface PtySessionView {
  id: string;
  root: string;
  shell: PtyShell;
  name: string;
  exited: boolean;
  exitCode?: number;
  cwd?: string;
  commandExitCode?: number;
}
export interface PtySnapshot extends PtySessionView {
  data: string;
  sequence: number;
  cols: number;
  rows: number;
  /** Windows draws its terminals itself: how an emulator has to make up for that. */
  windowsPty?: WindowsPty;
}
export interface WindowsPty {
  backend: 'conpty';
  buildNumber: number;
}
interface PtyCapabilities {
  supported: true;
}
interface PtyOkResult {
  ok: true;
}

export interface PtyOps {
  ptyCapabilities: Op<NoArgs, PtyCapabilities>;
  ptyCreate: Op<PtyCreateArgs, PtySessionView>;
  ptyList: Op<PtyListArgs, PtySessionView[]>;
  ptySnapshot: Op<PtySessionArgs, PtySnapshot>;
  ptyWrite: Op<PtyWriteArgs, PtyOkResult>;
  ptyResize: Op<PtyResizeArgs, PtyOkResult>;
  ptyDispose: Op<PtySessionArgs, PtyOkResult>;
  ptyRename: Op<PtyRenameArgs, PtyOkResult>;
  ptyClear: Op<PtySessionArgs, PtyOkResult>;
  ptyAck: Op<PtyAckArgs, PtyOkResult>;
}

// Line terminals

export interface TerminalLine {
  kind: 'input' | 'stdout' | 'stderr' | 'system';
  text: string;
}
interface TerminalCreateArgs {
  cwd: string;
  shellType?: string;
}
interface TerminalSessionArgs {
  sessionId: string;
}
interface TerminalRunArgs {
  sessionId: string;
  command: string;
}
export interface TerminalSessionView {
  id: string;
  shellType: string;
  cwd: string;
  busy: boolean;
}
interface TerminalSessionList {
  sessions: TerminalSessionView[];
}
export interface TerminalSnapshot {
  lines: TerminalLine[];
  cwd: string;
  busy: boolean;
}

export interface TerminalOps {
  terminalCreate: Op<TerminalCreateArgs, TerminalSessionView>;
  terminalList: Op<NoArgs, TerminalSessionList>;
  terminalSnapshot: Op<TerminalSessionArgs, TerminalSnapshot>;
  terminalRun: Op<TerminalRunArgs, { accepted: boolean }>;
  terminalInterrupt: Op<TerminalSessionArgs, { interrupted: boolean }>;
  terminalClear: Op<TerminalSessionArgs, { cleared: true }>;
  terminalDispose: Op<TerminalSessionArgs, { disposed: boolean }>;
}

/** On `quorvel:code_terminal_event`; pseudo-terminals and line terminals are told apart by their session id. */
export type CodeTerminalEvent = { sessionId: string } & (
  | { kind: 'ptyData'; data: string; sequence: number }
  | { kind: 'ptyStatus'; cwd: string; commandExitCode?: number }
  | { kind: 'ptyExit'; exitCode: number }
  | { kind: 'line'; line: TerminalLine }
  | { kind: 'done'; exitCode: number | null; cwd: string }
);

// The separately built code workbench program

interface WorkbenchLaunchArgs {
  root?: string;
}
export interface WorkbenchLaunchResult {
  launched: boolean;
  pid: number | null;
  error?: string;
}
export interface WorkbenchStatus {
  available: boolean;
  path: string | null;
}

export interface WorkbenchOps {
  launchWorkbench: Op<WorkbenchLaunchArgs, WorkbenchLaunchResult>;
  workbenchStatus: Op<NoArgs, WorkbenchStatus>;
}

export type CodeOps = PtyOps & TerminalOps & WorkbenchOps;
