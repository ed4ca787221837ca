// A turn of the planning agent goes on while nobody looks. Whoever comes back to the conversation finds it as far as it
// is, and what it has come to is kept in the project in any case.
import { SessionStore } from '../../../core/sessionStore';
import { GenerationUnanswered } from '../../../plugins/generation/generationErrors';
import type { ChatMessage } from '../../sessions/chatMessage';
import type { PlanDocumentStreamEvent, PlanningAgent, PlanTurnListener, PlanTurnResult } from '../planningAgent';

interface TurnRequest {
  /** What the user said in this turn. */
  userMessageId: string;
  /** The questions that it answers. */
  questionsId?: string;
  /** What the user wrote for it. */
  draft?: string;
  /** It was begun elsewhere, or before the application was closed. */
  isTakenUp?: boolean;
  start(listener: PlanTurnListener): Promise<PlanTurnResult>;
  newMessageId(): string;
  /** Tells people of a failure. */
  describeFailure(error: unknown): string;
}

interface TurnWatcher extends Required<PlanTurnListener> {
  /** Whether somebody still looks. */
  isCurrent(): boolean;
}

export interface TurnEnd {
  /** null: the turn has failed. */
  result: PlanTurnResult | null;
  /** What the user wrote, where the service never got it. */
  unsent?: string;
  /** Puts what came of the turn into its conversation; a second time changes nothing. */
  putInto(messages: readonly ChatMessage[]): ChatMessage[];
}

export class RunningTurn {
  readonly end: Promise<TurnEnd>;
  private turnId: number | undefined;
  private text = '';
  private readonly documentEvents: PlanDocumentStreamEvent[] = [];
  private watcher: TurnWatcher | null = null;

  constructor(private readonly request: TurnRequest) {
    const told = request.start({
      onAccepted: (turnId) => {
        this.turnId = turnId;
        this.seenBy()?.onAccepted(turnId);
      },
      onText: (text) => {
        this.text += text;
        this.seenBy()?.onText(text);
      },
      onDocument: (event) => {
        this.documentEvents.push(event);
        this.seenBy()?.onDocument(event);
      },
    });
    this.end = told.then(
      (result) => this.succeed(result),
      (error: unknown) => this.fail(error),
    );
  }

  get userMessageId(): string {
    return this.request.userMessageId;
  }

  get isTakenUp(): boolean {
    return this.request.isTakenUp ?? false;
  }

  get isWatched(): boolean {
    return this.seenBy() !== null;
  }

  /** Tells everything so far, and all that follows. */
  watch(watcher: TurnWatcher): void {
    if (this.turnId !== undefined) watcher.onAccepted(this.turnId);
    if (this.text) watcher.onText(this.text);
    for (const event of this.documentEvents) watcher.onDocument(event);
    this.watcher = watcher;
  }

  private seenBy(): TurnWatcher | null {
    return this.watcher?.isCurrent() ? this.watcher : null;
  }

  private succeed(result: PlanTurnResult): TurnEnd {
    const turnId = result.workChannelMessageId ?? this.turnId;
    return {
      result,
      putInto: (messages) => [...this.withTurnId(messages, turnId), ...missingIn(messages, result.messages)],
    };
  }

  private fail(error: unknown): TurnEnd {
    const { questionsId, draft, userMessageId, newMessageId, describeFailure } = this.request;
    const says = (text: string): ChatMessage => ({
      id: newMessageId(),
      role: 'assistant',
      kind: 'text',
      text,
      ...(this.turnId !== undefined && { workChannelMessageId: this.turnId }),
    });
    const notes = [...(this.text ? [says(this.text)] : []), says(describeFailure(error))];
    // The service has not seen the answers: they stand in their form again, and can be sent from there.
    const isReopened = questionsId !== undefined && this.turnId === undefined;
    const isUnsent = this.turnId === undefined && !(error instanceof GenerationUnanswered);
    return {
      result: null,
      ...(isUnsent && draft && { unsent: draft }),
      putInto: (messages) => {
        const said = isReopened ? reopenQuestions(messages, questionsId, userMessageId) : messages;
        return [...this.withTurnId(said, this.turnId), ...missingIn(messages, notes)];
      },
    };
  }

  private withTurnId(messages: readonly ChatMessage[], turnId: number | undefined): readonly ChatMessage[] {
    return turnId === undefined ? messages : withTurnId(messages, this.userMessageId, turnId);
  }
}

/** The service's number of a message that it has taken. */
export function withTurnId(messages: readonly ChatMessage[], messageId: string, turnId: number): ChatMessage[] {
  return messages.map((message) => (message.id === messageId ? { ...message, workChannelMessageId: turnId } : message));
}

/** Without the answer, and with the questions as they were before it. */
export function reopenQuestions(
  messages: readonly ChatMessage[],
  questionsId: string | undefined,
  answerId: string,
): ChatMessage[] {
  return messages.flatMap((message) => {
    if (message.id === answerId) return [];
    if (message.id !== questionsId || message.kind !== 'curation') return message;
    const { answers: _, ...open } = message;
    return open;
  });
}

/** Those that aren't there yet, neither themselves nor as the service's copies. */
function missingIn(messages: readonly ChatMessage[], added: readonly ChatMessage[]): ChatMessage[] {
  const isSame = (one: ChatMessage, other: ChatMessage) =>
    one.id === other.id ||
    (one.kind === 'curation' && other.kind === 'curation' && one.park.parkId === other.park.parkId) ||
    (one.kind === 'text' &&
      one.kind === other.kind &&
      one.role === other.role &&
      one.workChannelMessageId !== undefined &&
      one.workChannelMessageId === other.workChannelMessageId);
  return added.filter((message) => !messages.some((known) => isSame(known, message)));
}

type RunningTurns = Map<string, RunningTurn>;
const running = new WeakMap<PlanningAgent, Map<string | null, RunningTurns>>();

/** The signed-in account's turns that nobody has seen the end of, by their conversation. */
export function runningTurnsOf(agent: PlanningAgent): RunningTurns {
  const { accountId } = SessionStore.getState();
  const ofAgent = running.get(agent) ?? new Map<string | null, RunningTurns>();
  const turns = ofAgent.get(accountId) ?? new Map<string, RunningTurn>();
  running.set(agent, ofAgent.set(accountId, turns));
  return turns;
}
