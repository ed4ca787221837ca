import type { PtyShell, TerminalLine, TerminalSnapshot } from '../../shared/bridge';
import type { CodeTerminal, CodeTerminalSession, LineTerminalEvent } from '../code/model/codeServices';

const SIMULATED_COMMANDS: ReadonlyMap<string, readonly string[]> = new Map([
  ['help', ['Available: help, ls, pwd, echo <text>, clear']],
  ['ls', ['Assets/', 'Scripts/', 'README.md']],
  ['pwd', ['/project']],
]);

interface SimulatedSession {
  session: CodeTerminalSession;
  lines: TerminalLine[];
  listeners: Set<(event: LineTerminalEvent) => void>;
}

/** Answers a few commands without a computer behind it. */
export class SimulatedTerminal implements CodeTerminal {
  private readonly sessions = new Map<string, SimulatedSession>();
  private created = 0;

  async createSession(shellType: PtyShell): Promise<CodeTerminalSession> {
    this.created += 1;
    const session = { id: `term_${Date.now()}_${this.created}`, shellType, cwd: '/project' };
    this.sessions.set(session.id, { session, lines: [], listeners: new Set() });
    return session;
  }

  async listSessions(): Promise<CodeTerminalSession[]> {
    return [...this.sessions.values()].map(({ session }) => session);
  }

  async runCommand(sessionId: string, command: string): Promise<void> {
    const running = this.sessions.get(sessionId);
    const input = command.trim();
    if (!running || input === '') return;
    const { session, lines, listeners } = running;
    const send = (event: LineTerminalEvent) => {
      for (const listener of [...listeners]) listener(event);
    };
    for (const line of [{ kind: 'input' as const, text: input }, ...outputOf(input)]) {
      lines.push(line);
      send({ sessionId, kind: 'line', line });
    }
    send({ sessionId, kind: 'done', exitCode: 0, cwd: session.cwd });
  }

  async interrupt(): Promise<void> {}

  async clear(sessionId: string): Promise<void> {
    this.sessions.get(sessionId)?.lines.splice(0);
  }

  async disposeSession(sessionId: string): Promise<void> {
    this.sessions.delete(sessionId);
  }

  async snapshot(sessionId: string): Promise<TerminalSnapshot> {
    const running = this.sessions.get(sessionId);
    if (!running) throw new Error(`Unknown terminal session: ${sessionId}`);
    return { lines: [...running.lines], cwd: running.session.cwd, busy: false };
  }

  subscribe(sessionId: string, listener: (event: LineTerminalEvent) => void): () => void {
    const { listeners } = this.sessions.get(sessionId) ?? {};
    listeners?.add(listener);
    return () => listeners?.delete(listener);
  }
}

function outputOf(input: string): TerminalLine[] {
  const [name = '', ...words] = input.split(/\s+/);
  const command = name.toLowerCase();
  const output = command === 'echo' ? [words.join(' ')] : SIMULATED_COMMANDS.get(command);
  if (output) return output.map((text) => ({ kind: 'stdout', text }));
  return [{ kind: 'stderr', text: `Command not available in the simulated terminal: ${name}. Try 'help'.` }];
}
