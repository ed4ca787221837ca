// The terminals of a code folder that run one command after another, with what each has printed.
import { useCallback, useEffect, useMemo, useRef, useState } from 'react';
import type { PtyShell, TerminalLine } from '../../../shared/bridge';
import { useServices } from '../../core/services';
import { useIsMounted } from '../../core/useIsMounted';
import { failureText } from '../../ui';
import type { CodeTerminal, CodeTerminalSession, LineTerminalEvent } from '../model/codeServices';
import { SHELL_CHOICES, shellLabel } from './shells';

const MAX_LINES = 4_000;

export interface ShownLine extends TerminalLine {
  /** Counts up within its terminal. */
  number: number;
}

export interface LineTerminal {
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
  ...{ id, name, shell: shellType, cwd, busy: false, lines: [], input: '', draft: '', historyAt: null },
});

/**
 * Passes on what a terminal prints, once for each frame: thousands of lines a second would draw the log as often. The
 * lines come before the event that follows them.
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

export function useLineTerminals(rootPath: string, live: boolean, prepareRoot: () => Promise<void>) {
  const { terminalForRoot } = useServices();
  const terminal = useMemo(() => terminalForRoot(rootPath), [terminalForRoot, rootPath]);
  const [entries, setEntries] = useState<readonly LineTerminal[]>([]);
  const [activeId, setActiveId] = useState<string | null>(null);
  const [error, setError] = useState<string | null>(null);
  const [creating, setCreating] = useState(false);
  const [attempt, setAttempt] = useState(0);
  const isCreating = useRef(false);
  const isMounted = useIsMounted();
  const followed = useRef(new Map<string, ReturnType<typeof followTerminal>>());
  const active = entries.find(({ id }) => id === activeId);

  const change = useCallback(
    (id: string, update: (entry: LineTerminal) => LineTerminal) =>
      setEntries((list) => list.map((entry) => (entry.id === id ? update(entry) : entry))),
    [],
  );
  const follow = useCallback(
    (id: string) => {
      const following = followTerminal(terminal, id, (update) => change(id, update));
      followed.current.get(id)?.stop();
      followed.current.set(id, following);
      return following;
    },
    [terminal, change],
  );

  // biome-ignore lint/correctness/useExhaustiveDependencies: a retry is asked for by its number.
  useEffect(() => {
    let isCurrent = true;
    const known = followed.current;
    const restore = async (session: CodeTerminalSession, position: number): Promise<LineTerminal> => {
      const label = shellLabel(session.shellType);
      const entry = newTerminal(session, position === 1 ? label : `${label} (${position})`);
      const following = follow(session.id);
      const snapshot = await terminal.snapshot(session.id).catch(() => null);
      following.open();
      return snapshot
        ? { ...entry, cwd: snapshot.cwd, busy: snapshot.busy, lines: appended([], snapshot.lines) }
        : entry;
    };
    const begin = async (): Promise<LineTerminal[]> => {
      const [{ id: shell, label }] = SHELL_CHOICES;
      if (live) await prepareRoot();
      if (!isCurrent) return [];
      const session = await terminal.createSession(shell);
      if (isCurrent) follow(session.id).open();
      const text = live
        ? `QUORVEL terminal — ${session.cwd}`
        : 'QUORVEL mock terminal — commands are simulated (web build).';
      return [{ ...newTerminal(session, label), lines: appended([], [{ kind: 'system', text }]) }];
    };
    const load = async () => {
      const sessions = await terminal.listSessions();
      if (!isCurrent) return;
      const shown =
        sessions.length > 0
          ? await Promise.all(sessions.map((session, index) => restore(session, index + 1)))
          : await begin();
      if (!isCurrent) return;
      setEntries(shown);
      setActiveId(shown.at(-1)?.id ?? null);
    };
    setError(null);
    load().catch((failure: unknown) => {
      if (!isCurrent) return;
      setEntries([]);
      setActiveId(null);
      setError(failureText(failure));
    });
    return () => {
      isCurrent = false;
      for (const following of known.values()) following.stop();
      known.clear();
    };
  }, [terminal, live, prepareRoot, follow, attempt]);

  return {
    entries,
    active,
    error,
    creating,
    select: setActiveId,
    retry: () => setAttempt((count) => count + 1),

    change: (changes: Partial<LineTerminal>) => {
      if (active) change(active.id, (entry) => ({ ...entry, ...changes }));
    },

    async open(shell: PtyShell) {
      if (isCreating.current) return;
      isCreating.current = true;
      setCreating(true);
      setError(null);
      try {
        if (live) await prepareRoot();
        const session = await terminal.createSession(shell);
        if (!isMounted()) return;
        follow(session.id).open();
        setEntries((list) => {
          const alike = list.filter((entry) => entry.shell === session.shellType).length;
          const label = shellLabel(shell);
          return [...list, newTerminal(session, alike === 0 ? label : `${label} (${alike + 1})`)];
        });
        setActiveId(session.id);
      } catch (failure) {
        setError(failureText(failure));
      } finally {
        isCreating.current = false;
        setCreating(false);
      }
    },

    close(id: string) {
      followed.current.get(id)?.stop();
      followed.current.delete(id);
      terminal.disposeSession(id).catch(() => {});
      const others = entries.filter((entry) => entry.id !== id);
      setEntries((list) => list.filter((entry) => entry.id !== id));
      setActiveId((current) => (current === id ? (others.at(-1)?.id ?? null) : current));
    },

    run() {
      if (!active || active.busy) return;
      const { id, input } = active;
      const command = input.trim();
      const isClear = command === 'clear' || command === 'cls';
      change(id, (entry) => ({
        ...entry,
        ...{ input: '', draft: '', historyAt: null, busy: command !== '' && !isClear },
        lines: isClear ? [] : entry.lines,
      }));
      if (isClear) terminal.clear(id).catch(() => {});
      else if (command !== '') {
        terminal.runCommand(id, input).catch((failure: unknown) =>
          change(id, (entry) => ({
            ...entry,
            busy: false,
            lines: appended(entry.lines, [{ kind: 'stderr', text: failureText(failure) }]),
          })),
        );
      }
    },

    interrupt() {
      if (active?.busy) terminal.interrupt(active.id).catch(() => {});
    },
  };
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
