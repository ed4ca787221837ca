// The terminals of a code folder that run one command after another, with what each has printed.
import { createStore } from 'zustand';
import type { PtyShell, TerminalLine } from '../../../shared/bridge';
import { failureText } from '../../ui';
import type { CodeTerminal, CodeTerminalSession, LineTerminalEvent } from '../model/codeServices';
import { SHELL_CHOICES, shellLabel } from './shells';

const MAX_LINES = 4_000;

export interface ShownLine extends TerminalLine {
  /** Counts up within its terminal. */
  number: number;
}

interface LineTerminal {
  id: string;
  name: string;
  shell: string;
  cwd: string;
  busy: boolean;
  lines: readonly ShownLine[];
  input: string;
  /** What was being written before earlier commands were looked through. */
  draft: string;
  /** Among the earlier commands, counted from the oldest; null while none is shown. */
  historyAt: number | null;
}

const appended = (lines: readonly ShownLine[], added: readonly TerminalLine[]): ShownLine[] => {
  const next = (lines.at(-1)?.number ?? 0) + 1;
  return [...lines, ...added.map((line, index) => ({ ...line, number: next + index }))].slice(-MAX_LINES);
};

const newTerminal = ({ id, shellType, cwd }: CodeTerminalSession, name: string): LineTerminal => ({
  id,
  name,
  shell: shellType,
  cwd,
  busy: false,
  lines: [],
  input: '',
  draft: '',
  historyAt: null,
});

/**
 * Passes on what a terminal prints in one batch per frame: thousands of lines a second would render the log as often.
 * The lines keep their place before other events.
 */
function followTerminal(
  terminal: CodeTerminal,
  id: string,
  change: (change: (entry: LineTerminal) => LineTerminal) => void,
) {
  let waiting: TerminalLine[] = [];
  let timer: ReturnType<typeof setTimeout> | undefined;
  let isOpen = false;
  const flush = () => {
    clearTimeout(timer);
    timer = undefined;
    const added = waiting;
    waiting = [];
    if (added.length > 0) change((entry) => ({ ...entry, lines: appended(entry.lines, added) }));
  };
  const receive = (event: LineTerminalEvent) => {
    if (!isOpen) return;
    if (event.kind === 'line') {
      waiting.push(event.line);
      timer ??= setTimeout(flush, 16);
    } else {
      flush();
      change((entry) => ({ ...entry, busy: false, cwd: event.cwd }));
    }
  };
  const unsubscribe = terminal.subscribe(id, receive);
  return {
    /** What comes before this is in the snapshot. */
    open: () => {
      isOpen = true;
    },
    stop: () => {
      clearTimeout(timer);
      unsubscribe();
    },
  };
}

interface LineTerminalsState {
  entries: readonly LineTerminal[];
  activeId: string | null;
  creating: boolean;
  error: string | null;
}

/** The terminals of a panel. What runs in them goes on when the panel is gone. */
export class LineTerminals {
  readonly state = createStore<LineTerminalsState>(() => ({
    entries: [],
    activeId: null,
    creating: false,
    error: null,
  }));
  private readonly followed = new Map<string, ReturnType<typeof followTerminal>>();
  /** Identifies the latest `load`: older ones are stale. null while no panel shows the terminals. */
  private look: object | null = null;

  constructor(
    private readonly terminal: CodeTerminal,
    /** The commands run on this computer. */
    private readonly live: boolean,
    private readonly prepareRoot: () => Promise<void>,
  ) {}

  /** To be called by the panel that shows them. Returns the cleanup. */
  show(): () => void {
    void this.load();
    return () => {
      this.look = null;
      this.stopFollowing();
    };
  }

  async load(): Promise<void> {
    const look = {};
    this.look = look;
    const isCurrent = () => this.look === look;
    this.stopFollowing();
    this.state.setState({ error: null });
    try {
      const sessions = await this.terminal.listSessions();
      if (!isCurrent()) return;
      const restoring = sessions.map((session, index) => this.restore(session, index + 1));
      const entries = sessions.length > 0 ? await Promise.all(restoring) : await this.begin(isCurrent);
      if (isCurrent()) this.state.setState({ entries, activeId: entries.at(-1)?.id ?? null });
    } catch (failure) {
      if (isCurrent()) this.state.setState({ entries: [], activeId: null, error: failureText(failure) });
    }
  }

  async open(shell: PtyShell): Promise<void> {
    if (this.state.getState().creating) return;
    this.state.setState({ creating: true, error: null });
    try {
      if (this.live) await this.prepareRoot();
      const session = await this.terminal.createSession(shell);
      if (this.look === null) return;
      this.follow(session.id).open();
      this.state.setState(({ entries }) => {
        const alike = entries.filter((entry) => entry.shell === session.shellType).length;
        const label = shellLabel(shell);
        const entry = newTerminal(session, alike === 0 ? label : `${label} (${alike + 1})`);
        return { entries: [...entries, entry], activeId: session.id };
      });
    } catch (failure) {
      this.state.setState({ error: failureText(failure) });
    } finally {
      this.state.setState({ creating: false });
    }
  }

  close(id: string): void {
    this.followed.get(id)?.stop();
    this.followed.delete(id);
    this.terminal.disposeSession(id).catch(() => {});
    this.state.setState(({ entries, activeId }) => {
      const others = entries.filter((entry) => entry.id !== id);
      return { entries: others, activeId: activeId === id ? (others.at(-1)?.id ?? null) : activeId };
    });
  }

  select(activeId: string): void {
    this.state.setState({ activeId });
  }

  change(id: string, changes: Partial<LineTerminal>): void {
    this.update(id, (entry) => ({ ...entry, ...changes }));
  }

  run({ id, input, busy, lines }: LineTerminal): void {
    if (busy) return;
    const command = input.trim();
    const isClear = command === 'clear' || command === 'cls';
    const isRun = command !== '' && !isClear;
    this.change(id, { input: '', draft: '', historyAt: null, busy: isRun, lines: isClear ? [] : lines });
    if (isClear) this.terminal.clear(id).catch(() => {});
    if (!isRun) return;
    this.terminal.runCommand(id, input).catch((failure: unknown) => {
      const line = { kind: 'stderr' as const, text: failureText(failure) };
      this.update(id, (entry) => ({ ...entry, busy: false, lines: appended(entry.lines, [line]) }));
    });
  }

  interrupt({ id, busy }: LineTerminal): void {
    if (busy) this.terminal.interrupt(id).catch(() => {});
  }

  private async restore(session: CodeTerminalSession, position: number): Promise<LineTerminal> {
    const label = shellLabel(session.shellType);
    const entry = newTerminal(session, position === 1 ? label : `${label} (${position})`);
    const following = this.follow(session.id);
    const snapshot = await this.terminal.snapshot(session.id).catch(() => null);
    following.open();
    return snapshot ? { ...entry, cwd: snapshot.cwd, busy: snapshot.busy, lines: appended([], snapshot.lines) } : entry;
  }

  /** The first one of a folder. */
  private async begin(isCurrent: () => boolean): Promise<LineTerminal[]> {
    const [{ id: shell, label }] = SHELL_CHOICES;
    if (this.live) await this.prepareRoot();
    if (!isCurrent()) return [];
    const session = await this.terminal.createSession(shell);
    if (isCurrent()) this.follow(session.id).open();
    const text = this.live
      ? `QUORVEL terminal — ${session.cwd}`
      : 'QUORVEL mock terminal — commands are simulated (web build).';
    return [{ ...newTerminal(session, label), lines: appended([], [{ kind: 'system', text }]) }];
  }

  private follow(id: string) {
    const following = followTerminal(this.terminal, id, (update) => this.update(id, update));
    this.followed.get(id)?.stop();
    this.followed.set(id, following);
    return following;
  }

  private stopFollowing(): void {
    for (const following of this.followed.values()) following.stop();
    this.followed.clear();
  }

  private update(id: string, update: (entry: LineTerminal) => LineTerminal): void {
    this.state.setState(({ entries }) => ({
      entries: entries.map((entry) => (entry.id === id ? update(entry) : entry)),
    }));
  }
}

/** The entry after a step through its earlier commands: -1 to an older one, 1 to a newer one. */
export function browseHistory(entry: LineTerminal, step: -1 | 1): Partial<LineTerminal> | null {
  const commands = entry.lines.flatMap(({ kind, text }) => (kind === 'input' ? text : []));
  if (commands.length === 0 || (entry.historyAt === null && step === 1)) return null;
  const draft = entry.historyAt === null ? entry.input : entry.draft;
  const at = Math.max(0, Math.min(entry.historyAt ?? commands.length, commands.length) + step);
  const command = commands[at];
  return command === undefined
    ? { input: draft, draft: '', historyAt: null }
    : { input: command, draft, historyAt: at };
}
