import { createStore, type StoreApi } from 'zustand';
import type { ChatMessage } from '../../agents/sessions/chatMessage';
import type { ChatContext, ChatSession, ChatSessionStore } from '../../agents/sessions/chatSession';
import { dropOnboardingChoices, showCutOffPatches } from './chatRecords';

const SAVE_AGAIN_MS = 5000;

interface Chats {
  /** Nothing is saved before the stored ones were read. */
  phase: 'reading' | 'ready';
  /** The newest last; there is always one. */
  sessions: readonly ChatSession[];
  activeId: string;
}

/** The conversations of one code plugin in one project, as people see them and as the project keeps them. */
export class ChatHistory {
  readonly state: StoreApi<Chats>;
  private writing: Promise<unknown> = Promise.resolve();
  /** A queued write: it takes along whatever is said until it begins. */
  private nextWrite: Promise<boolean> | null = null;
  /** As they were last read or saved. The project may have more by now, which others have said on another computer. */
  private base: readonly ChatSession[];

  constructor(
    private readonly store: ChatSessionStore,
    private readonly context: ChatContext,
    private readonly createSession: () => ChatSession,
  ) {
    const session = createSession();
    this.base = [session];
    this.state = createStore<Chats>(() => ({ phase: 'reading', sessions: this.base, activeId: session.id }));
  }

  /** Reads the stored chats again: another program, or another account, may have gone on with them. */
  async read(): Promise<void> {
    // The store keeps what it can't read now beside what is said from here on.
    const stored = await this.store.load(this.context).catch((error: unknown) => {
      console.warn('Could not load saved chat sessions.', error);
      return null;
    });
    const sessions = stored?.sessions.map(dropOnboardingChoices).map(showCutOffPatches) ?? [];
    const now = this.state.getState();
    const find = (wanted?: string) => sessions.find(({ id }) => id === wanted);
    // The conversation that is open here stays, whichever one is open on another computer.
    const shown = find(now.activeId) ?? find(stored?.activeSessionId) ?? sessions.at(-1);
    // What the disk hasn't taken yet stays.
    const isSaved = now.sessions === this.base;
    if (shown && isSaved) this.base = sessions;
    this.state.setState({ phase: 'ready', ...(shown && isSaved && { sessions, activeId: shown.id }) });
    // What is written for a new session has to find it again.
    if (!shown || !isSaved) void this.keep();
  }

  get active(): ChatSession {
    const { sessions, activeId } = this.state.getState();
    return sessions.find(({ id }) => id === activeId) ?? sessions[0]!;
  }

  find(sessionId: string): ChatSession | undefined {
    return this.state.getState().sessions.find(({ id }) => id === sessionId);
  }

  change(next: Partial<Chats>): void {
    this.state.setState(next);
    if (this.state.getState().phase === 'ready') void this.keep();
  }

  changeSession(sessionId: string, change: (session: ChatSession) => ChatSession): void {
    const { sessions } = this.state.getState();
    this.change({ sessions: sessions.map((session) => (session.id === sessionId ? change(session) : session)) });
  }

  /** A message takes the place of the one with its id, or stands last. */
  put(sessionId: string, ...added: readonly ChatMessage[]): void {
    this.changeSession(sessionId, (session) => ({ ...session, messages: withMessages(session.messages, added) }));
  }

  newSession(): void {
    const session = this.createSession();
    this.change({ sessions: [...this.state.getState().sessions, session], activeId: session.id });
  }

  renameSession(sessionId: string, title: string): void {
    const name = title.trim();
    if (name) this.changeSession(sessionId, (session) => ({ ...session, title: name }));
  }

  deleteSession(sessionId: string): void {
    const { sessions, activeId } = this.state.getState();
    const rest = sessions.filter(({ id }) => id !== sessionId);
    const last = rest.at(-1) ?? this.createSession();
    this.change({ sessions: rest.length > 0 ? rest : [last], activeId: activeId === sessionId ? last.id : activeId });
  }

  /** Answers whether the disk has all that was said so far. */
  save(): Promise<boolean> {
    this.nextWrite ??= this.writing.then(() => {
      this.nextWrite = null;
      const { sessions, activeId } = this.state.getState();
      const save = this.store.save(this.context, { sessions: [...sessions], activeSessionId: activeId }, this.base);
      const write = save.then((isSaved) => {
        if (isSaved) this.base = sessions;
        return isSaved;
      });
      this.writing = write.catch(() => {});
      return write;
    });
    return this.nextWrite;
  }

  /** Resolves once the disk has it. */
  async keep(): Promise<void> {
    while (!(await this.save().catch(() => false))) await new Promise((again) => setTimeout(again, SAVE_AGAIN_MS));
  }
}

export function withMessages(messages: readonly ChatMessage[], added: readonly ChatMessage[]): ChatMessage[] {
  const all = new Map([...messages, ...added].map((message) => [message.id, message]));
  return [...all.values()];
}
