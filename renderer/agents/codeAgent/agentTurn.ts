import { errorMessage } from '../../../shared/errorMessage';
import { nowIso } from '../../projects/model/recordValues';
import type { UnifiedAgentEvent } from './agentEvent';
import type { AgentEventFeed } from './agentEventFeed';
import type { UnifiedAgentEventStream } from './agentEventStream';
import { AgentOperation, newAgentRequestId } from './agentOperation';
import type { PatchDelta } from './agentPatch';
import { answerQuestions } from './agentQuestions';
import type { AgentContinueRequest } from './agentRequests';
import type { AgentTaskJournal, AgentTaskJournalEntry } from './agentTaskJournal';
import type { SourceResolver } from './codeQueries';
import { eventIdAt } from './eventIds';
import { type Fields, textOf } from './fields';
import { settlementFromEventData } from './parseResponseItem';
import type { AgentAnswer, AgentResponseItem, CodeRequestItem, HistoryRequestItem } from './responseItems';
import { sendContinue } from './sendContinue';
import type { AgentOutcome, AgentPhase, AgentSessionSnapshot, AgentSessionView } from './unifiedAgent';
import type { AgentAccepted, UnifiedAgentApi } from './unifiedAgentApi';

export const REPLAY_RESET = 'EVENT_REPLAY_RESET';

export interface TurnParts {
  api: UnifiedAgentApi;
  stream: UnifiedAgentEventStream;
  feed: AgentEventFeed;
  journal?: AgentTaskJournal;
  timeoutMs: number;
  /** `isSeen`: somebody was there to take the outcome. */
  onEnd(turn: AgentTurn, isSeen: boolean): void;
}

interface TurnOwner {
  sessionId: string;
  localProjectId: string;
  pluginType: string;
  accountId: string | null;
}

/** One turn of the code agent. It gives out an outcome at its end, and whenever it needs the user before. */
export class AgentTurn extends AgentOperation {
  /** The request that begins it. */
  readonly startId = newAgentRequestId('req-agent');
  phase: AgentPhase = 'running';
  /** The last one that was given out. */
  outcome: AgentOutcome | undefined;
  private text = '';
  private patchDeltas: PatchDelta[] = [];
  private answer: AgentAnswer | null = null;
  private pendingInteractionId: string | null = null;
  private readonly handledInteractions = new Set<string>();
  view: AgentSessionView | null = null;
  private waiter: ((outcome: AgentOutcome) => void) | null = null;
  private endWork: () => void = () => {};
  /** Resolves when nothing that is still under way is wanted any more. */
  private readonly over = new Promise<null>((resolve) => {
    this.endWork = () => resolve(null);
  });

  private lastEventId: string | null = null;
  /** After this event the stream tells the whole turn; null while nothing was heard. */
  private knownStartId: string | null;
  private createdAt = nowIso();
  /** How far the turn had come when the application was closed. */
  private earlier: AgentTaskJournalEntry | null = null;
  /** A question from before anybody has lent the project's files. */
  private postponed: CodeRequestItem | HistoryRequestItem | null = null;

  constructor(
    private readonly parts: TurnParts,
    readonly owner: TurnOwner,
    /** null: nobody can answer the agent; undefined: nobody has come yet who might. */
    private resolver?: SourceResolver | null,
  ) {
    super(parts.stream);
    this.requestIds.add(this.startId);
    this.knownStartId = parts.feed.lastEventId;
  }

  /** Takes up a turn that the application was closed in. The stream has to tell all of it again. */
  static takeUp(parts: TurnParts, entry: AgentTaskJournalEntry): AgentTurn {
    const { sessionId, localProjectId, pluginType, accountId = null } = entry;
    const turn = new AgentTurn(parts, { sessionId, localProjectId, pluginType, accountId });
    turn.earlier = entry;
    turn.createdAt = entry.createdAt;
    turn.knownStartId = entry.resumeEventId ?? null;
    turn.taskId = entry.taskId;
    turn.operationId = entry.operationId;
    for (const requestId of entry.requestIds) turn.requestIds.add(requestId);
    turn.armTimeout();
    return turn;
  }

  get resumeEventId(): string {
    return this.knownStartId ?? eventIdAt(this.createdAt);
  }

  get isOver(): boolean {
    return this.phase === 'terminal';
  }

  nextOutcome(): Promise<AgentOutcome> {
    this.armTimeout();
    return new Promise((resolve) => {
      this.waiter = resolve;
    });
  }

  attach(view: AgentSessionView): AgentSessionSnapshot {
    this.view = view;
    if (this.resolver === undefined) {
      this.resolver = view.sourceResolver ?? null;
      this.parts.feed.enqueue(() => this.answerPostponed());
    }
    const { phase, text, patchDeltas, outcome } = this;
    return { phase, text, patchDeltas: [...patchDeltas], ...(outcome && { outcome }) };
  }

  /** A view that was replaced meanwhile takes nothing with it. */
  detach(view = this.view): void {
    if (this.view === view) this.view = null;
  }

  /** The reply can come after any event, even the last. */
  accepted({ taskId, requestId }: Pick<AgentAccepted, 'taskId' | 'requestId'>): void {
    if (this.isOver) return;
    this.taskId = taskId;
    this.requestIds.add(requestId);
    this.record();
  }

  awaits(interactionId: string): boolean {
    return this.phase === 'waiting_curation' && this.taskId !== null && this.pendingInteractionId === interactionId;
  }

  /** The user has answered the questions. What was said before them stands in the conversation. */
  async goOn(
    interactionId: string,
    input: AgentContinueRequest['input'],
    resolver: SourceResolver,
    view: AgentSessionView | null,
  ): Promise<AgentOutcome> {
    this.phase = 'running';
    this.pendingInteractionId = null;
    this.resolver = resolver;
    this.view = view;
    this.text = '';
    this.patchDeltas = [];
    this.answer = null;
    this.outcome = undefined;
    const outcome = this.nextOutcome();
    try {
      await this.listen(this.parts.feed.lastEventId);
      await this.reply(interactionId, input);
    } catch (error) {
      this.fail(error);
    }
    return outcome;
  }

  async apply({
    eventId,
    eventName,
    operationId,
    taskId,
    requestId,
    data,
    ...event
  }: UnifiedAgentEvent): Promise<void> {
    this.lastEventId = eventId ?? this.lastEventId;
    const isFirst = this.knownStartId === null;
    this.knownStartId ??= eventId;
    switch (eventName) {
      case 'started':
        this.operationId = operationId ?? this.operationId;
        this.taskId = taskId ?? this.taskId;
        if (taskId && requestId) this.requestIds.add(requestId);
        break;
      case 'delta': {
        const text = textOf(data, 'text');
        if (text) {
          this.text += text;
          this.view?.onText?.(text);
        }
        if (event.patchDelta) {
          this.patchDeltas.push(event.patchDelta);
          this.view?.onPatchDelta?.(event.patchDelta);
        }
        if (event.responseItem) await this.take(event.responseItem, event.sequence);
        break;
      }
      case 'completed':
        this.complete(data);
        break;
      case 'failed':
        this.failWith(textOf(data, 'message') ?? 'The Agent request failed.', textOf(data, 'code'));
        break;
    }
    // Words needn't be counted: a later run hears all of them again.
    if (eventName !== 'delta' || event.responseItem || isFirst) this.record();
  }

  fail(error: unknown): void {
    this.failWith(errorMessage(error));
  }

  loseHistory(): void {
    this.failWith('The Agent event history could not be resumed. Please send the request again.', REPLAY_RESET);
  }

  cancel(): void {
    this.giveOut({ status: 'cancelled', text: 'Cancelled.' });
  }

  /** Ends without an outcome: whoever waits for one belongs to another account. */
  abandon(): void {
    this.phase = 'terminal';
    this.view = null;
    this.stopWaiting();
    this.endWork();
  }

  /** What a later run has to know to hear the rest. */
  record(failureCode?: string): void {
    if (this.isOver && !failureCode) return;
    const { localProjectId, pluginType, sessionId, accountId } = this.owner;
    this.parts.journal?.save({
      localProjectId,
      pluginType,
      sessionId,
      taskId: this.taskId,
      operationId: this.operationId,
      requestIds: [...this.requestIds],
      pendingInteractionId: this.pendingInteractionId,
      phase: this.phase,
      lastEventId: this.lastEventId,
      lastSequence: this.lastSequence,
      ...(failureCode && { failureCode }),
      createdAt: this.createdAt,
      updatedAt: nowIso(),
      ...(accountId && { accountId }),
      resumeEventId: this.resumeEventId,
    });
  }

  private async take(item: AgentResponseItem, sequence: number | null): Promise<void> {
    if (this.isOver || this.phase === 'waiting_patch') return;
    if (item.responseType === 'answer') {
      const isPatch = item.answerKind === 'patch';
      if (isPatch && !item.patch) throw new Error('The Agent returned an invalid patch answer.');
      this.answer = item;
      if (isPatch) this.phase = 'waiting_patch';
      return;
    }
    const { interactionId } = item;
    if (this.handledInteractions.has(interactionId) || this.wasAnswered(interactionId, sequence)) return;
    this.handledInteractions.add(interactionId);
    if (item.responseType === 'curation_request') {
      this.phase = 'waiting_curation';
      this.pendingInteractionId = interactionId;
      const { text, taskId, operationId } = this;
      this.giveOut({
        status: 'needs_curation',
        text: text || item.summary,
        request: item,
        taskId: taskId ?? '',
        operationId,
      });
    } else if (this.resolver === undefined) {
      this.postponed = item;
    } else {
      await this.answerAgent(item, this.resolver);
    }
  }

  /** Whether the application had dealt with the question before it was closed. */
  private wasAnswered(interactionId: string, sequence: number | null): boolean {
    const { lastSequence = null, pendingInteractionId } = this.earlier ?? {};
    return (
      sequence !== null && lastSequence !== null && sequence <= lastSequence && interactionId !== pendingInteractionId
    );
  }

  private async answerPostponed(): Promise<void> {
    const { postponed } = this;
    this.postponed = null;
    if (postponed) await this.answerAgent(postponed, this.resolver ?? null).catch((error) => this.fail(error));
  }

  private async answerAgent(
    item: CodeRequestItem | HistoryRequestItem,
    resolver: SourceResolver | null,
  ): Promise<void> {
    const { interactionId } = item;
    const answer = answerQuestions(item, resolver, (file, { queryId, path }) => {
      const delivery = { taskId: this.knownTaskId(), interactionId, queryId, path };
      return this.parts.api.uploadFile(this.owner.localProjectId, file, delivery);
    });
    // Reading can take long, and the events of all other turns wait for it.
    const input = await Promise.race([answer, this.over]);
    if (input && this.phase === 'running') await this.reply(interactionId, input);
  }

  private async reply(interactionId: string, input: AgentContinueRequest['input']): Promise<void> {
    const taskId = this.knownTaskId();
    const requestId = newAgentRequestId('req-continue');
    this.requestIds.add(requestId);
    const request: AgentContinueRequest = { action: 'continue', requestId, taskId, interactionId, input };
    const accepted = await sendContinue(this.parts.api, request, {
      mayHaveArrived: this.earlier !== null,
      isWanted: () => !this.isOver,
    });
    if (accepted) this.accepted(accepted);
  }

  private knownTaskId(): string {
    if (!this.taskId) throw new Error('Agent task id is missing.');
    return this.taskId;
  }

  private complete(data: Fields): void {
    const { answer, text, operationId } = this;
    if (!answer) {
      this.failWith('The Agent completed without an answer.');
      return;
    }
    const told = settlementFromEventData(data);
    const { settlement: own = told } = answer;
    const settlement = told?.openaiResponseId === own?.openaiResponseId ? told : own;
    this.giveOut({
      status: 'completed',
      text: answer.displayText || text || '(empty response)',
      summary: answer.summary || answer.displayText || text,
      answer,
      ...(settlement && { settlement }),
      operationId,
    });
  }

  private failWith(text: string, code?: string | null): void {
    this.giveOut({ status: 'error', text, ...(code && { code }) });
  }

  private armTimeout(): void {
    this.startWaiting(this.parts.timeoutMs, () => this.failWith('The Agent stopped responding. Please try again.'));
  }

  private giveOut(outcome: AgentOutcome): void {
    if (this.isOver) return;
    this.stopWaiting();
    this.outcome = outcome;
    const { waiter, view } = this;
    this.waiter = null;
    if (outcome.status !== 'needs_curation') {
      this.phase = 'terminal';
      this.endWork();
      this.parts.onEnd(this, view !== null && (waiter !== null || view.onOutcome !== undefined));
    }
    view?.onOutcome?.(outcome);
    waiter?.(outcome);
  }
}
