import { createStore } from 'zustand';
import type { PtySessionView, PtyShell } from '../../../shared/bridge';
import { presentAccountId, SessionStore } from '../../core/sessionStore';
import { failureText } from '../../ui';
import type { TerminalSize } from './measureTerminal';
import { ptyClient } from './ptyClient';
import { SHELL_CHOICES } from './shells';

interface PtySessionsState {
  sessions: readonly PtySessionView[];
  activeId: string | null;
  creating: boolean;
  /** Until the next attempt. */
  error: string | null;
  /** Counts how often people have looked for the sessions: each time their views are drawn anew. */
  look: number;
  /** How often the screen of each was cleared. */
  cleared: Readonly<Record<string, number>>;
  /** Counts how often people have turned to them: what they type next is for the one that is shown. */
  uses: number;
}

interface TerminalPanel {
  /** undefined where it has none yet. */
  size(): TerminalSize | undefined;
}

/** Where the page keeps the account that a shell belongs to: the host knows none, and shells outlive a reload. */
const ownerKey = (id: string) => `quorvel.terminal-owner.${id}`;

/** The account's shells in a code folder, as a panel shows them. They live in the host and stay there when it goes. */
export class PtySessions {
  readonly state = createStore<PtySessionsState>(() => ({
    sessions: [],
    activeId: null,
    creating: false,
    error: null,
    look: 0,
    cleared: {},
    uses: 0,
  }));
  /** The panel that shows them. */
  private panel: TerminalPanel | null = null;
  private readonly closing = new Map<string, Promise<void>>();
  private readonly accountId = SessionStore.getState().accountId;

  constructor(
    private readonly rootPath: string,
    private readonly prepareRoot: () => Promise<void>,
  ) {}

  /** To be called by the panel that shows them. Returns the cleanup. */
  show(panel: TerminalPanel): () => void {
    this.panel = panel;
    const unsubscribe = ptyClient.subscribe((event) => {
      if (event.kind === 'ptyExit') this.change(event.sessionId, { exited: true, exitCode: event.exitCode });
      if (event.kind !== 'ptyStatus') return;
      const { sessionId, cwd, commandExitCode } = event;
      this.change(sessionId, { cwd, commandExitCode });
    });
    void this.lookForSessions();
    return () => {
      unsubscribe();
      this.panel = null;
      this.state.setState({ sessions: [] });
    };
  }

  /** Lists the sessions; a folder without one gets one. */
  async lookForSessions(): Promise<void> {
    this.state.setState(({ look }) => ({ error: null, look: look + 1, cleared: {} }));
    const { look } = this.state.getState();
    const panel = this.panel;
    const isCurrent = () => this.panel === panel && this.state.getState().look === look;
    try {
      const known = (await ptyClient.list(this.rootPath)).filter(({ id }) => this.isOwn(id));
      if (!isCurrent()) return;
      const first = known.length === 0 ? await this.create(SHELL_CHOICES[0].id, isCurrent) : null;
      const sessions = first ? [first] : known;
      if (!isCurrent()) return;
      this.state.setState({ sessions, activeId: sessions[0]?.id ?? null });
    } catch (failure) {
      if (isCurrent()) this.showError(failureText(failure));
    }
  }

  /** For a folder that is back: a shell could not begin without it. */
  goOn(): void {
    if (this.panel && this.state.getState().error !== null) void this.lookForSessions();
  }

  async open(shell: PtyShell): Promise<void> {
    if (this.state.getState().creating) return;
    this.state.setState({ creating: true, error: null });
    const panel = this.panel;
    await this.attempt(async () => {
      const session = await this.create(shell, () => this.panel === panel);
      if (!session) return;
      this.state.setState(({ sessions }) => ({ sessions: [...sessions, session], activeId: session.id }));
    });
    this.state.setState({ creating: false });
  }

  /** Two quick clicks close it once. */
  close(id: string): Promise<void> {
    const closing = this.closing.get(id) ?? this.end(id).finally(() => this.closing.delete(id));
    this.closing.set(id, closing);
    return closing;
  }

  /** Tells whether it has the name now. */
  rename(id: string, name: string): Promise<boolean> {
    return this.attempt(async () => {
      await ptyClient.rename(id, name);
      this.change(id, { name });
    });
  }

  async clear(id: string): Promise<void> {
    await this.attempt(async () => {
      await ptyClient.clear(id);
      this.state.setState(({ cleared }) => ({ cleared: { ...cleared, [id]: (cleared[id] ?? 0) + 1 } }));
    });
  }

  activate(activeId: string): void {
    this.state.setState({ activeId });
    this.use();
  }

  /** People have turned to the terminals. */
  use(): void {
    this.state.setState(({ uses }) => ({ uses: uses + 1 }));
  }

  showError(error: string): void {
    this.state.setState({ error });
  }

  private async end(id: string): Promise<void> {
    await this.attempt(async () => {
      await ptyClient.dispose(id);
      const sessions = this.state.getState().sessions.filter((session) => session.id !== id);
      this.state.setState(({ activeId }) => ({
        sessions,
        activeId: activeId === id ? (sessions[0]?.id ?? null) : activeId,
      }));
    });
  }

  private async attempt(action: () => Promise<void>): Promise<boolean> {
    try {
      await action();
      this.state.setState({ error: null });
      this.use();
      return true;
    } catch (failure) {
      this.showError(failureText(failure));
      return false;
    }
  }

  /** A session that begins after its panel is gone would be orphaned. */
  private async create(shell: PtyShell, isWanted: () => boolean): Promise<PtySessionView | null> {
    await this.prepareRoot();
    if (!isWanted()) return null;
    const session = await ptyClient.create(this.rootPath, shell, this.panel?.size());
    this.own(session.id);
    if (isWanted()) return session;
    await ptyClient.dispose(session.id).catch(() => {});
    return null;
  }

  private own(id: string): void {
    sessionStorage.setItem(ownerKey(id), this.accountId ?? '');
  }

  /** An orphaned shell, whose page went before it had noted the owner, belongs to whoever finds it. */
  private isOwn(id: string): boolean {
    if (sessionStorage.getItem(ownerKey(id)) === null) this.own(id);
    return presentAccountId(sessionStorage.getItem(ownerKey(id))) === (presentAccountId(this.accountId) ?? '');
  }

  private change(id: string, changes: Partial<PtySessionView>): void {
    this.state.setState(({ sessions }) => ({
      sessions: sessions.map((session) => (session.id === id ? { ...session, ...changes } : session)),
    }));
  }
}
