import { createStore } from 'zustand';
import { serviceNow } from '../../../core/api/serviceClock';
import { GenerationUnanswered } from '../../../plugins/generation/generationErrors';
import { giveBack } from '../../composer/keptDrafts';
import { turnFailureText } from '../../messages/turnFailureText';
import type { AssistantTextMessage, ChatMessage } from '../../sessions/chatMessage';
import { chatScopeKey, MessageNotKept } from '../../sessions/chatSession';
import { type PlanningState, type PlanTurn, PlanTurnFailed, type PlanTurnResult } from '../planningAgent';
import type { ConversationDocuments } from './conversationDocuments';
import type { ConversationMessages } from './conversationMessages';
import { newMessageId } from './messageIds';
import { OncePerFrame } from './oncePerFrame';
import type { ConversationParts } from './planningChat';
import { agentMessage, missingIn, takenBack, withTurnId } from './turnMessages';

type PlanTurnState =
  | { phase: 'idle' }
  /** `answer`: as far as it is written. */
  | { phase: 'running'; answer: AssistantTextMessage | null }
  /** Nobody knows what has become of it. Should an answer come after all, it takes the place of the notes. */
  | { phase: 'unconfirmed'; notes: readonly ChatMessage[]; turnId: number | undefined };

export interface PlanDraft {
  text: string;
  files: readonly File[];
}

/** Something that was said to the agent. */
export interface SaidTurn {
  messageId: string;
  /** The questions that it answers. */
  questionsId?: string;
  /** What was written for it. */
  draft?: PlanDraft;
  /** The turn was begun elsewhere, or before the application was closed. */
  isResumed?: boolean;
  /** null: the service has never got it. */
  start(turn: PlanTurn): Promise<PlanTurnResult | null>;
}

interface Run {
  said: SaidTurn;
  answerId: string;
  /** What the agent has written so far. */
  text: string;
  /** The number of what was said, once the service has taken it. */
  turnId?: number;
}

/** Without a number: nothing that the service has of the turn takes its place. */
const failureNote = (error: unknown) => ({
  ...agentMessage(newMessageId(), turnFailureText(error)),
  turnState: 'failed' as const,
});

interface TurnsParts extends ConversationParts {
  messages: ConversationMessages;
  documents: ConversationDocuments;
}

/** Carries the turns of a conversation to their ends, one at a time. */
export class PlanTurns {
  readonly state = createStore<PlanTurnState>(() => ({ phase: 'idle' }));
  private planning: PlanningState;
  private run: Run | null = null;
  private settling = 0;
  /** How many turns go on at the service. People may have their answers already. */
  private followed = 0;
  /** The number of the turn that has ended last. */
  private ended: number | undefined;
  private readonly drawing = new OncePerFrame(() => this.showAnswer());

  constructor(private readonly parts: TurnsParts) {
    this.planning = parts.agent.createInitialState();
  }

  get isRunning(): boolean {
    return this.run !== null;
  }

  async carry(said: SaidTurn): Promise<void> {
    const { account, messages, documents } = this.parts;
    const run: Run = { said, answerId: newMessageId(), text: '' };
    this.run = run;
    this.ended = undefined;
    this.state.setState({ phase: 'running', answer: null }, true);
    documents.beginTurn();
    this.followed += 1;
    try {
      if (said.isResumed) await this.resume();
      else {
        const [isKept] = await Promise.all([messages.save(), this.keepOpen(false)]);
        if (!account.isCurrent()) return;
        if (!isKept) throw new MessageNotKept();
      }
      const result = await said.start(this.turnOf(run));
      if (!account.isCurrent()) return;
      if (result) this.succeed(run, result);
      else this.takeBack(said);
    } catch (error) {
      if (!account.isCurrent() || !this.fail(run, error)) return;
    } finally {
      this.followed -= 1;
    }
    await this.settle();
  }

  get isSettling(): boolean {
    return this.settling > 0;
  }

  /**
   * Only now a turn has succeeded: the project has its answer, and what the agent has written. What it doesn't take is
   * tried again later. `isMissed`: it may have ended without being followed.
   */
  async settle(isMissed = false): Promise<void> {
    this.settling += 1;
    try {
      if (isMissed) await this.resume();
      await this.keepInProject();
    } finally {
      this.settling -= 1;
    }
  }

  private async keepInProject(): Promise<void> {
    const { account, agent, journal, messages, documents, context } = this.parts;
    const isKept = await messages.save();
    // Another turn has begun, and does the rest at its end.
    if (this.run || !account.isCurrent()) return;
    // The offline agent keeps nothing that could be read again.
    const isOver = this.followed === 0;
    const isSaved = !agent.listConversations || (await documents.saveNew(isOver));
    if (isKept && isSaved && isOver && !this.run && account.isCurrent()) {
      await journal.remove(account.accountId, context);
    }
  }

  /** Whether nobody could say what had become of the message with this number. */
  doubts(turnId: number | undefined): boolean {
    const state = this.state.getState();
    return state.phase === 'unconfirmed' && state.turnId === turnId;
  }

  /** Whether it was followed to its end. The service may list what was said in it behind the answer. */
  hasEnded(turnId: number | undefined): boolean {
    return turnId !== undefined && turnId === this.ended;
  }

  /** An answer has come after all. */
  clearDoubt(): void {
    if (!this.run) this.state.setState({ phase: 'idle' }, true);
  }

  /** What the next start needs to go on. */
  private keepOpen(hasLeft: boolean): Promise<void> {
    return this.parts.journal.add({ ...this.journalEntry(serviceNow()), hasLeft });
  }

  /** The same for a turn that was begun on another computer, or before the application was closed. */
  private async resume(): Promise<void> {
    const { journal, messages, documents } = this.parts;
    documents.missEvents();
    await journal.resume(this.journalEntry(messages.unansweredSince ?? serviceNow()));
    messages.unansweredSince = undefined;
  }

  private journalEntry(sentAt: number) {
    const { account, context, channelName, documents } = this.parts;
    const { knownVersions } = documents;
    return { accountId: account.accountId, context, channelName, sentAt, ...(knownVersions && { knownVersions }) };
  }

  private turnOf(run: Run): PlanTurn {
    const { messages, documents, context, channelName } = this.parts;
    return {
      channelName,
      context,
      state: this.planning,
      lastTurnId: Math.max(0, ...messages.all.map(({ workChannelMessageId = 0 }) => workChannelMessageId)),
      onSend: () => this.keepOpen(true),
      onAccepted: (turnId) => {
        run.turnId = turnId;
        messages.change((all) => withTurnId(all, run.said.messageId, turnId));
      },
      onText: (text) => {
        run.text += text;
        this.drawing.soon();
      },
      onDocument: (event) => documents.hear(event),
      onAnswer: (result) => {
        if (!this.parts.account.isCurrent()) return;
        this.succeed(run, result);
        void this.settle();
      },
    };
  }

  private showAnswer(): void {
    if (!this.run) return;
    const { answerId, text, turnId } = this.run;
    this.state.setState({ phase: 'running', answer: agentMessage(answerId, text, turnId) }, true);
  }

  private end(state: PlanTurnState): void {
    this.drawing.cancel();
    this.run = null;
    this.state.setState(state, true);
  }

  private succeed(run: Run, result: PlanTurnResult): void {
    const { messages, documents } = this.parts;
    const { state, workChannelMessageId: turnId = run.turnId } = result;
    if (this.run === run) {
      this.planning = state;
      this.ended = turnId;
      this.end({ phase: 'idle' });
    }
    messages.change((all) => [...withTurnId(all, run.said.messageId, turnId), ...missingIn(all, result.messages)]);
    // With questions the agent may be in the middle of a document.
    if (!state.pendingCuration) documents.endTurn();
    if (result.documents) void documents.take(result.documents);
  }

  /** Answers whether the turn is over: it can be that nobody knows. */
  private fail(run: Run, error: unknown): boolean {
    const { said, answerId, text, turnId } = run;
    const { messages, documents } = this.parts;
    const hasArrived = turnId !== undefined || error instanceof PlanTurnFailed;
    const isRefused = !hasArrived && !said.isResumed && !(error instanceof GenerationUnanswered);
    const written = text ? [agentMessage(answerId, text, turnId)] : [];
    const note = failureNote(error);
    documents.endTurn(error instanceof PlanTurnFailed);
    if (this.run !== run) {
      // People have gone on with an earlier answer of this turn: they are told of its end only where the service says that it failed.
      if (error instanceof PlanTurnFailed) messages.change((all) => [...all, note]);
      return true;
    }
    if (!isRefused && !(error instanceof PlanTurnFailed)) {
      this.end({ phase: 'unconfirmed', notes: [...written, note], turnId });
      return false;
    }
    this.ended = turnId;
    this.end({ phase: 'idle' });
    messages.change((all) => {
      // The service has not seen the answers: they stand in their form again, and can be sent from there.
      const kept = isRefused && said.questionsId ? takenBack(all, said.messageId, said.questionsId) : all;
      return [...kept, ...missingIn(all, written), note];
    });
    // People can send it again, and needn't write it again.
    if ((isRefused || error instanceof PlanTurnFailed) && said.draft)
      giveBack(chatScopeKey(this.parts.context), said.draft);
    return true;
  }

  /** The application was closed before the service got it. */
  private takeBack({ messageId, questionsId }: SaidTurn): void {
    const { messages, documents, context } = this.parts;
    const said = messages.all.find(({ id }) => id === messageId);
    documents.endTurn();
    this.end({ phase: 'idle' });
    const isBack =
      questionsId !== undefined || (said && giveBack(chatScopeKey(context), { text: said.text, files: [] }));
    if (isBack) messages.change((all) => takenBack(all, messageId, questionsId));
    else if (said) {
      // The composer holds what was written since.
      const note = failureNote('The application ended before your message was sent.');
      messages.change((all) => [...all, note]);
    }
  }
}
