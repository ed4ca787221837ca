/*
 * Runs commands in host terminals that start in one root folder. Creating a session records its
 * id, disposing of it removes the id, and listing keeps only the host's sessions with a recorded
 * id. The output of a command doesn't come back from the call that runs it: it arrives as events
 * through `subscribe`, or as a whole through `snapshot`.
 */
import type { PtyShell, TerminalSessionView, TerminalSnapshot } from '../../../shared/bridge';
import { invokeCode, onCodeTerminalEvent } from '../../core/desktopBridge';
import type { CodeTerminal, CodeTerminalSession, LineTerminalEvent } from '../model/codeServices';

const toSession = ({ id, shellType, cwd }: TerminalSessionView): CodeTerminalSession => ({ id, shellType, cwd });

/** Runs commands in the shells of this computer. */
export class DesktopTerminal implements CodeTerminal {
  /** The host lists those of every folder. */
  private readonly ownIds = new Set<string>();

  constructor(private readonly root: string) {}

  async createSession(shellType: PtyShell): Promise<CodeTerminalSession> {
    const session = await invokeCode('terminalCreate', { cwd: this.root, shellType });
    // Recorded once the host has answered, so a failed creation leaves no id behind.
    this.ownIds.add(session.id);
    return toSession(session);
  }

  async listSessions(): Promise<CodeTerminalSession[]> {
    const { sessions } = await invokeCode('terminalList');
    return sessions.filter(({ id }) => this.ownIds.has(id)).map(toSession);
  }

  async runCommand(sessionId: string, command: string): Promise<void> {
    await invokeCode('terminalRun', { sessionId, command });
  }

  async interrupt(sessionId: string): Promise<void> {
    await invokeCode('terminalInterrupt', { sessionId });
  }

  async clear(sessionId: string): Promise<void> {
    await invokeCode('terminalClear', { sessionId });
  }

  async disposeSession(sessionId: string): Promise<void> {
    // Removed before the host is asked, so the session is gone from the listing even if disposing
    // fails.
    this.ownIds.delete(sessionId);
    await invokeCode('terminalDispose', { sessionId });
  }

  snapshot(sessionId: string): Promise<TerminalSnapshot> {
    return invokeCode('terminalSnapshot', { sessionId });
  }

  subscribe(sessionId: string, listener: (event: LineTerminalEvent) => void): () => void {
    return onCodeTerminalEvent((event) => {
      // Events of other sessions and other kinds are dropped here; the kind check also narrows the
      // event to the listener's type.
      if (event.sessionId === sessionId && (event.kind === 'line' || event.kind === 'done')) listener(event);
    });
  }
}
