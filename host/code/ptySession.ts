import { randomUUID } from 'node:crypto';
import { release } from 'node:os';
import { SerializeAddon } from '@xterm/addon-serialize';
import { Terminal } from '@xterm/headless';
import type { CodeTerminalEvent, PtySessionView, PtyShell, PtySnapshot, WindowsPty } from '../../shared/bridge';
import { clearTerminal } from '../../shared/clearTerminal';
import type { UntrustedArgs } from '../ops';
import { OutputFlow } from './outputFlow';
import type { PtyProcess } from './ptyProcess';

const USUAL_SIZE = { cols: 80, rows: 24 };
const SCROLLBACK_LINES = 4_000;
const MAX_NAME_CHARS = 80;
const MAX_INPUT_CHARS = 1_048_576;
const COLS = { min: 2, max: 500 };
const ROWS = { min: 2, max: 300 };

const WINDOWS_PTY: WindowsPty | undefined =
  process.platform === 'win32' ? { backend: 'conpty', buildNumber: Number(release().split('.')[2]) } : undefined;

/** The prompt marker's number among the OSC sequences, and its first field. */
const MARKER_OSC = 633;
const MARKER_TAG = 'QUORVEL;';

interface TerminalSize {
  cols: number;
  rows: number;
}

interface PtySessionParts {
  root: string;
  shell: PtyShell;
  process: PtyProcess;
  size: TerminalSize;
  send: (event: CodeTerminalEvent) => void;
}

/**
 * One shell on a pseudo-terminal. Its output goes through a screen model on the way to the page, so that a page that
 * comes back can take the whole screen at once and go on from there.
 */
export class PtySession {
  readonly id = randomUUID();
  readonly root: string;
  private readonly shell: PtyShell;
  private readonly process: PtyProcess;
  private readonly send: (event: CodeTerminalEvent) => void;
  // Its answers to queries in the output go nowhere: the page's own terminal answers them.
  private readonly screen: Terminal;
  private readonly serializer = new SerializeAddon();
  private readonly flow = new OutputFlow();
  private name: string;
  private exited = false;
  private exitCode: number | undefined;
  private cwd: string | undefined;
  private commandExitCode: number | undefined;

  constructor({ root, shell, process, size, send }: PtySessionParts) {
    this.screen = new Terminal({
      ...size,
      scrollback: SCROLLBACK_LINES,
      allowProposedApi: true,
      windowsPty: WINDOWS_PTY ?? {},
    });
    this.root = root;
    this.shell = shell;
    this.name = shell;
    this.process = process;
    this.send = send;
    this.screen.loadAddon(this.serializer);
    this.screen.parser.registerOscHandler(MARKER_OSC, (payload) => this.readMarker(payload));
    process.onData((chunk) => this.receive(chunk));
    process.onExit(({ exitCode }) => this.end(exitCode));
  }

  view(): PtySessionView {
    return {
      id: this.id,
      root: this.root,
      shell: this.shell,
      name: this.name,
      exited: this.exited,
      exitCode: this.exitCode,
      cwd: this.cwd,
      commandExitCode: this.commandExitCode,
    };
  }

  /** Resolves when the screen model has processed everything received so far. */
  settled(): Promise<void> {
    return new Promise((resolve) => this.screen.write('', resolve));
  }

  /** Chunks are processed and numbered in one go, so the screen always holds exactly those up to `sequence`. */
  snapshot(): PtySnapshot {
    return {
      ...this.view(),
      data: this.serializer.serialize(),
      sequence: this.flow.sequence,
      cols: this.screen.cols,
      rows: this.screen.rows,
      windowsPty: WINDOWS_PTY,
    };
  }

  write(data: string): void {
    if (this.exited) throw new Error('Terminal has exited');
    if (data.length > MAX_INPUT_CHARS) throw new Error('Terminal input too large');
    this.process.write(data);
  }

  resize(cols: unknown, rows: unknown): void {
    const [width, height] = [sizeWithin(COLS, cols), sizeWithin(ROWS, rows)];
    if (!this.exited) this.process.resize(width, height);
    this.screen.resize(width, height);
  }

  rename(name: string): void {
    this.name = name.slice(0, MAX_NAME_CHARS);
  }

  clear(): void {
    clearTerminal(this.screen);
  }

  acknowledge(sequence: unknown): void {
    this.flow.acknowledge(sequence);
    this.resumeIfLittle();
  }

  dispose(): void {
    const running = !this.exited;
    this.exited = true;
    try {
      if (!running) return;
      this.process.kill();
      // A paused shell with unread output could not exit.
      this.process.resume();
    } finally {
      this.screen.dispose();
    }
  }

  private receive(chunk: string): void {
    this.flow.received(chunk.length);
    if (this.flow.isTooMuch) this.process.pause();
    this.screen.write(chunk, () => {
      this.send({ sessionId: this.id, kind: 'ptyData', data: chunk, sequence: this.flow.processed(chunk.length) });
      this.resumeIfLittle();
    });
  }

  private resumeIfLittle(): void {
    if (!this.exited && this.flow.isLittle) this.process.resume();
  }

  private end(exitCode: number): void {
    this.exited = true;
    this.exitCode = exitCode;
    // After the last output, which the screen model may not have processed yet.
    this.screen.write('', () => this.send({ sessionId: this.id, kind: 'ptyExit', exitCode }));
  }

  /** `QUORVEL;<exit code>;<working directory>`, printed by the prompt. */
  private readMarker(payload: string): boolean {
    if (!payload.startsWith(MARKER_TAG)) return false;
    const [code = '', ...directory] = payload.slice(MARKER_TAG.length).split(';');
    if (Number.isFinite(Number(code))) this.commandExitCode = Number(code);
    this.cwd = directory.join(';');
    this.send({ sessionId: this.id, kind: 'ptyStatus', cwd: this.cwd, commandExitCode: this.commandExitCode });
    return true;
  }
}

/** The size that a page wants for a new terminal. */
export const terminalSize = ({
  cols = USUAL_SIZE.cols,
  rows = USUAL_SIZE.rows,
}: UntrustedArgs<Partial<TerminalSize>>) => ({
  cols: sizeWithin(COLS, cols),
  rows: sizeWithin(ROWS, rows),
});

function sizeWithin({ min, max }: { min: number; max: number }, value: unknown): number {
  if (typeof value !== 'number' || Number.isNaN(value)) throw new Error('Invalid terminal dimensions');
  return Math.min(max, Math.max(min, Math.floor(value)));
}
