// One conversation with the planning agent. It goes on whoever looks: each turn is brought to its end, and its answer and
// documents into the project. Screens read the stores and pass on what people do.
import type { ScopedFileSystem } from '../../../core/ports/scopedFileSystem';
import { SessionStore } from '../../../core/sessionStore';
import { SessionSnapshot } from '../../../projects/link/sessionSnapshot';
import type { ProjectRepository } from '../../../projects/model/repositories';
import type { CurationFormAnswer } from '../../messages/CurationPromptForm';
import type { ChatMessage } from '../../sessions/chatMessage';
import type { ChatContext, ChatSessionStore } from '../../sessions/chatSession';
import { planText } from '../client/planTexts';
import { pendingCurationOf } from '../pendingCuration';
import type { PlanHistoryPage, PlanModelSelection, PlanningAgent } from '../planningAgent';
import { ConversationDocuments, type UnsavedTurn } from './conversationDocuments';
import { ConversationMessages } from './conversationMessages';
import { isFromHistory } from './mergePlanningMessages';
import { newMessageId } from './messageIds';
import type { PlanTurnJournal } from './planTurnJournal';
import { type PlanDraft, PlanTurns, type SaidTurn } from './planTurns';
import { answerText, userMessage, withAnswers } from './turnMessages';

export interface PlanningPlace {
  context: ChatContext;
  /** The name of the conversation. */
  channelName: string;
}

export interface PlanningParts {
  agent: PlanningAgent;
  chatSessions: ChatSessionStore;
  projects: Pick<ProjectRepository, 'getById'>;
  scopedFs: ScopedFileSystem;
  journal: PlanTurnJournal;
}

export interface ConversationParts extends PlanningParts, PlanningPlace {
  account: SessionSnapshot;
}

/** What a user says, and how the agent is told. */
interface Said extends Pick<SaidTurn, 'questionsId' | 'draft' | 'start'> {
  text: string;
  /** Marks what it answers. */
  change?: (message: ChatMessage) => ChatMessage;
}

export class PlanningChat {
  readonly messages: ConversationMessages;
  readonly documents: ConversationDocuments;
  readonly turns: PlanTurns;
  private readonly parts: ConversationParts;
  private readonly isRead: Promise<void>;
  /** How many edits there were when the service's history was asked for. */
  private askedAt = 0;

  constructor(parts: PlanningParts & PlanningPlace) {
    this.parts = { ...parts, account: new SessionSnapshot(SessionStore.getState) };
    this.messages = new ConversationMessages(this.parts);
    this.documents = new ConversationDocuments(this.parts, () => this.unsavedTurn());
    this.turns = new PlanTurns({ ...this.parts, messages: this.messages, documents: this.documents });
    this.isRead = this.messages.read();
  }

  /** False once its account has left: others may go on with the conversation. */
  get isCurrent(): boolean {
    return this.parts.account.isCurrent();
  }

  /** Resolves once the project has what was said. */
  send(draft: PlanDraft, selection: PlanModelSelection | undefined): Promise<void> {
    return this.say({
      text: draft.text || planText('첨부 파일을 참고해 주세요.'),
      draft,
      start: (turn) => this.parts.agent.processTurn({ ...turn, ...draft, selection }),
    });
  }

  choose(messageId: string, choiceId: string, selection: PlanModelSelection | undefined): void {
    const question = this.find(messageId);
    if (question?.kind !== 'choices' || question.answeredChoiceId !== undefined) return;
    const text = question.choices.find(({ id }) => id === choiceId)?.label ?? choiceId;
    void this.say({
      text,
      change: (message) => (message.id === messageId ? { ...question, answeredChoiceId: choiceId } : message),
      start: (turn) => this.parts.agent.processTurn({ ...turn, text, selection }),
    });
  }

  answer(messageId: string, answers: readonly CurationFormAnswer[]): void {
    const questions = this.find(messageId);
    if (questions?.kind !== 'curation' || questions.answers) return;
    void this.say({
      text: answers.map(answerText).filter(Boolean).join('\n'),
      questionsId: messageId,
      change: (message) => (message.id === messageId ? withAnswers(questions, answers) : message),
      start: ({ state, ...turn }) =>
        this.parts.agent.continueCuration({
          ...turn,
          state: { ...state, pendingCuration: pendingCurationOf(questions) ?? state.pendingCuration },
          answers: answers.map(({ prompt_id, selected_ids, free_text, custom_input_id }) => ({
            questionId: prompt_id,
            selectedOptionIds: selected_ids,
            ...(free_text && { freeText: free_text }),
            ...(custom_input_id && { customInputId: custom_input_id }),
          })),
        }),
    });
  }

  /** Reads a page of the service's history; `takeHistory` gets what comes of it. */
  readHistory(page?: Parameters<PlanningAgent['listMessages']>[1]): Promise<PlanHistoryPage> {
    this.askedAt = this.messages.edits;
    return this.parts.agent.listMessages(this.parts.context, page);
  }

  /** Oldest first. False for a stale history: something was said since it was asked for. */
  takeHistory(history: readonly ChatMessage[], isOpen = false): boolean {
    if (!this.messages.isReady || this.askedAt !== this.messages.edits) return false;
    const isAnswered = this.messages.join(history);
    if (!this.turns.isRunning) this.goOn(isAnswered || isOpen);
    return true;
  }

  /** Finds out how it went on with what was said last, where nobody has seen the end of it. */
  async resume(): Promise<void> {
    await this.isRead;
    if (this.turns.isRunning || this.turns.isSettling) return;
    const { items } = await this.readHistory();
    this.takeHistory(items.toReversed(), true);
  }

  private async unsavedTurn(): Promise<UnsavedTurn | undefined> {
    const { account, journal, context } = this.parts;
    await this.isRead;
    const noted = await journal.find(account.accountId, context).catch(() => undefined);
    const { unansweredSince: sentAt } = this.messages;
    return noted ?? (sentAt === undefined ? undefined : { sentAt });
  }

  private find(messageId: string): ChatMessage | undefined {
    return this.messages.all.find(({ id }) => id === messageId);
  }

  private async say({ text, change = (message) => message, ...said }: Said): Promise<void> {
    if (this.turns.isRunning) return;
    const message = userMessage(newMessageId(), text, said.draft?.files ?? []);
    this.messages.change((messages) => [...messages.map(change), message]);
    const isOver = this.turns.carry({ ...said, messageId: message.id });
    // What the project doesn't take goes back to where it was written.
    if (!(await this.messages.save())) await isOver;
  }

  /** `isOpen`: the project may lack documents of the last turn. */
  private goOn(isOpen: boolean): void {
    const { agent, journal, account, context } = this.parts;
    const [last, ...earlier] = this.messages.all.toReversed();
    if (last?.role !== 'user' || this.turns.hasEnded(last.workChannelMessageId)) {
      this.turns.clearDoubt();
      if (!isOpen) return;
      void this.turns.settle(true);
      return;
    }
    const { id: messageId, text, workChannelMessageId: turnId } = last;
    const isDeleted = turnId !== undefined && !isFromHistory(last);
    if (!agent.followTurn || isDeleted || this.turns.doubts(turnId)) return;
    const follow = agent.followTurn.bind(agent);
    // The agent can have said more after its questions.
    const before = earlier.find(({ role, kind }) => role === 'user' || kind === 'curation');
    const questions = before?.kind === 'curation' && before.answers ? before : undefined;
    void this.turns.carry({
      messageId,
      ...(questions && { questionsId: questions.id }),
      isResumed: true,
      start: async (turn) => {
        // Without it nobody can say that the service has never got it.
        const sent = await journal.find(account.accountId, context).catch(() => undefined);
        const answered = questions?.park.interactionId;
        const isUnsent = sent?.hasLeft === false;
        return follow(turn, { text, answered, workChannelMessageId: turnId, sentAt: sent?.sentAt, isUnsent });
      },
    });
  }
}
