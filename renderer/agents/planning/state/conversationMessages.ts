import { createStore, type StoreApi } from 'zustand';
import type { ChatMessage } from '../../sessions/chatMessage';
import type { ChatSession } from '../../sessions/chatSession';
import { plain } from './copiesOf';
import { mergePlanningMessages } from './mergePlanningMessages';
import type { ConversationParts } from './planningChat';
import { activeSessionOf, planningSessions } from './planningScope';
import { withMissingTurns } from './withMissingTurns';

const SAVE_AGAIN_MS = 15_000;

type SaidMessages = { messages: readonly ChatMessage[] } & (
  | { phase: 'reading' | 'ready' }
  /** The project's copy can't be read now. */
  | { phase: 'failed'; error: Error }
);

/** What was said in a conversation: the project's copy, joined with what the service has of it. */
export class ConversationMessages {
  readonly state: StoreApi<SaidMessages>;
  /** Counts what was said here: a history that was asked for before is stale. */
  edits = 0;
  /** Where the project's copy ends with what the user has said: when it was said, by the clock of the service. */
  unansweredSince: number | undefined;
  /** As it was last read or saved. The project may have more by now, which others have said on another computer. */
  private base: readonly ChatSession[] = [];
  private createdAt = new Date().toISOString();
  private isStored = false;
  private writing: Promise<unknown> = Promise.resolve();
  /** The queued write, which also saves whatever is said until it begins. */
  private nextWrite: Promise<boolean> | null = null;
  private later: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly parts: ConversationParts) {
    const messages = parts.agent.createInitialMessages(parts.channelName);
    this.state = createStore<SaidMessages>(() => ({ phase: 'reading', messages }));
  }

  get isReady(): boolean {
    return this.state.getState().phase === 'ready';
  }

  get all(): readonly ChatMessage[] {
    return this.state.getState().messages;
  }

  async read(): Promise<void> {
    const { messages } = this.state.getState();
    this.state.setState({ phase: 'reading', messages }, true);
    try {
      const stored = await this.parts.chatSessions.load(this.parts.context);
      const session = activeSessionOf(stored);
      this.base = stored?.sessions ?? [];
      this.isStored = session !== undefined;
      this.createdAt = session?.createdAt ?? this.createdAt;
      const isUnanswered = session?.messages.at(-1)?.role === 'user';
      this.unansweredSince = isUnanswered ? Date.parse(session.updatedAt ?? session.createdAt) : undefined;
      this.state.setState({ phase: 'ready', messages: session?.messages ?? messages }, true);
    } catch (error) {
      this.state.setState({ phase: 'failed', messages, error: error as Error }, true);
    }
  }

  change(change: (messages: readonly ChatMessage[]) => ChatMessage[]): void {
    this.edits += 1;
    this.state.setState({ messages: change(this.all) });
    void this.save();
  }

  /** Takes the service's copies. Answers whether one of them answers what had no answer here. */
  join(history: readonly ChatMessage[]): boolean {
    const isRepeated = repeatsQuestions(this.all);
    const shown = withMissingTurns(
      this.all.filter((message) => !isRepeated(message)),
      history,
    );
    const told = history.filter((message) => !isRepeated(message));
    this.state.setState({ messages: mergePlanningMessages(shown, told) });
    return hasAnswerFor(shown, told);
  }

  /** Answers whether the disk has all that was said so far. */
  save(): Promise<boolean> {
    this.nextWrite ??= this.writing.then(() => {
      this.nextWrite = null;
      const write = this.write();
      this.writing = write;
      return write;
    });
    return this.nextWrite;
  }

  /** Settles once the last write that was asked for has ended. */
  get written(): Promise<unknown> {
    return this.nextWrite ?? this.writing;
  }

  private saveLater(): void {
    this.later ??= setTimeout(() => {
      this.later = undefined;
      void this.save();
    }, SAVE_AGAIN_MS);
  }

  private async write(): Promise<boolean> {
    const { chatSessions, context, channelName: title, account } = this.parts;
    const messages = [...this.all];
    // Another account may have the project now.
    if (!account.isCurrent()) return false;
    if (!this.isStored && !messages.some(({ role }) => role === 'user')) return true;
    const said = planningSessions(context, { title, createdAt: this.createdAt, messages });
    const isSaved = await chatSessions.save(context, said, this.base).catch(() => false);
    this.isStored ||= isSaved;
    if (isSaved) this.base = said.sessions;
    else this.saveLater();
    return isSaved;
  }
}

/** The service may keep no more of its questions than their text. They stand in their form. */
function repeatsQuestions(shown: readonly ChatMessage[]): (message: ChatMessage) => boolean {
  const keyOf = ({ text, workChannelMessageId }: ChatMessage) => `${workChannelMessageId} ${plain(text)}`;
  const asked = new Set(shown.flatMap((message) => (message.kind === 'curation' ? keyOf(message) : [])));
  return (message) => message.kind === 'text' && message.role === 'assistant' && asked.has(keyOf(message));
}

/** A turn can have several: what was taken for its answer may only have been said on the way there. */
function hasAnswerFor(shown: readonly ChatMessage[], history: readonly ChatMessage[]): boolean {
  // Questions aren't answers.
  const answers = (messages: readonly ChatMessage[], turn: number) =>
    messages.filter((each) => each.role === 'assistant' && each.kind === 'text' && each.workChannelMessageId === turn)
      .length;
  const turns = new Set(shown.flatMap(({ role, workChannelMessageId: turn }) => (role === 'user' ? (turn ?? []) : [])));
  return [...turns].some((turn) => answers(history, turn) > answers(shown, turn));
}
