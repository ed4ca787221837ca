import { mayHaveArrived } from '../../core/api/requestOutcome';
import { serviceNow } from '../../core/api/serviceClock';
import { nowIso } from '../../projects/model/recordValues';
import { failureText } from '../../ui';
import type { StreamingPatch } from '../sessions/chatMessage';
import { MessageNotKept } from '../sessions/chatSession';
import type { UnifiedAgentEvent } from './agentEvent';
import type { AgentEventFeed } from './agentEventFeed';
import type { UnifiedAgentEventStream } from './agentEventStream';
import { AgentOperation, LONGEST_SILENCE, newAgentRequestId } from './agentOperation';
import { answerQuestions } from './agentQuestions';
import type { AgentContinueRequest } from './agentRequests';
import type { AgentTaskJournal, AgentTaskJournalEntry } from './agentTaskJournal';
import { type EarlyStart, eventIdAt } from './eventIds';
import { type Fields, textOf } from './fields';
import { settlementFromEventData } from './parseResponseItem';
import type { AgentAnswer, AgentResponseItem, CodeRequestItem, HistoryRequestItem } from './responseItems';
import { sendContinue, sendUntilAnswered } from './sendContinue';
import { mergePatchDelta } from './streamingPatch';
import type { AgentOutcome, AgentPhase, TurnListener, TurnTaker } from './unifiedAgent';
import type { AgentAccepted, UnifiedAgentApi } from './unifiedAgentApi';

const REPLAY_RESET = 'EVENT_REPLAY_RESET';

export interface TurnParts {
  api: UnifiedAgentApi;
  stream: UnifiedAgentEventStream;
  feed: AgentEventFeed;
  journal?: AgentTaskJournal;
  onEnd(turn: AgentTurn): void;
}

interface TurnOwner {
  sessionId: string;
  localProjectId: string;
  pluginType: string;
  accountId: string | null;
  /** What the next outcome answers: the user's message, or the questions that they were asked. */
  messageId?: string;
}

/** One turn of the code agent. It gives out an outcome at its end, and whenever it needs the user before. */
export class AgentTurn extends AgentOperation {
  phase: AgentPhase = 'running';
  /** The last one that was given out. */
  outcome: AgentOutcome | undefined;
  private text = '';
  private patch: StreamingPatch | undefined;
  private answer: AgentAnswer | null = null;
  private pendingInteractionId: string | null = null;
  /** Questions that the service has its answers to. The stream asks them again after a restart. */
  private readonly answered: Set<string>;
  /** Questions that are over in this run. The service may tell them once more, also while it is told their answers. */
  private readonly done = new Set<string>();
  private endWork: () => void = () => {};
  /** Resolves when nothing that is still under way is wanted any more. */
  private readonly over = new Promise<null>((resolve) => {
    this.endWork = () => resolve(null);
  });

  /** The service has said something of it. */
  private isConfirmed: boolean;
  private lastEventId: string | null = null;
  /** After this event the stream tells the whole turn; null while the service has told none. */
  private startEventId: string | null;
  /** The service has told a part of it that nobody heard, and doesn't tell it again. */
  private hasGap = false;
  /** By the clock of the service. */
  private readonly createdAt: string;

  constructor(
    private readonly parts: TurnParts,
    readonly owner: TurnOwner,
    private listener: TurnListener,
    /** How far it had come when the application was closed. The stream has to tell all of it again. */
    private readonly earlier?: AgentTaskJournalEntry,
    { isAnswered = false, isDoubtful = false }: Omit<TurnTaker, 'listener'> = {},
  ) {
    super(parts.stream);
    this.startEventId = earlier ? (earlier.resumeEventId ?? null) : parts.feed.lastEventId;
    this.createdAt = earlier?.createdAt ?? new Date(serviceNow()).toISOString();
    this.taskId = earlier?.taskId ?? null;
    this.operationId = earlier?.operationId ?? null;
    this.isConfirmed = this.taskId !== null && !isDoubtful;
    if (isDoubtful) this.outcome = { status: 'unconfirmed' };
    this.answered = new Set(earlier?.answeredInteractionIds);
    for (const id of earlier?.requestIds ?? [newAgentRequestId('req-agent')]) this.requestIds.add(id);
    if (earlier?.phase === 'waiting_curation') {
      // The questions are kept: only what came after them is news.
      this.pendingInteractionId = earlier.pendingInteractionId;
      this.lastSequence = earlier.lastSequence;
      if (!isAnswered) this.phase = earlier.phase;
    }
    if (earlier && this.phase === 'running') this.startWaiting();
  }

  /** The id of the request that begins it. */
  get startId(): string {
    const [startId = ''] = this.requestIds;
    return startId;
  }

  /** From where the stream tells all of it. */
  get start(): string | EarlyStart {
    return this.startEventId ?? this.parts.feed.earlyStart ?? { before: eventIdAt(new Date(this.createdAt)) };
  }

  get isOver(): boolean {
    return this.phase === 'terminal';
  }

  /** People were told that nobody knows of it, and nothing has been heard since. */
  get isDoubtful(): boolean {
    return this.outcome?.status === 'unconfirmed' && !this.isConfirmed;
  }

  /** Sends the request that begins the turn. Its events tell what has become of it, whatever becomes of the reply. */
  async begin(send: () => Promise<AgentAccepted>): Promise<void> {
    // Without it a later start couldn't tell whether it was sent.
    await this.record().catch((error: unknown) => {
      console.warn('Could not write the Agent task journal.', error);
      throw new MessageNotKept();
    });
    if (this.isOver) return;
    this.startWaiting();
    try {
      this.accepted(await send());
    } catch (error) {
      if (!mayHaveArrived(error)) this.fail(error);
    }
  }

  awaits(interactionId: string): boolean {
    return this.taskId !== null && this.pendingInteractionId === interactionId && !this.done.has(interactionId);
  }

  /** The user has answered the questions. What was said before them stands in the conversation. */
  async goOn(
    interactionId: string,
    messageId: string,
    input: AgentContinueRequest['input'],
    listener: TurnListener,
  ): Promise<void> {
    if (this.phase === 'waiting_curation') this.beginAfresh();
    this.phase = 'running';
    this.done.add(interactionId);
    this.owner.messageId = messageId;
    this.listener = listener;
    this.startWaiting();
    try {
      await this.listen(this.parts.feed.lastEventId);
      await this.reply(interactionId, input);
    } catch (error) {
      this.fail(error);
    }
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
    // The replay after a restart begins behind this event, so it must not be one that asks or answers something.
    const isStart = this.startEventId === null && this.lastEventId === null && !event.responseItem;
    if (isStart) this.startEventId = eventId;
    this.lastEventId = eventId ?? this.lastEventId;
    this.taskId ??= taskId;
    this.isConfirmed = true;
    switch (eventName) {
      case 'started':
        this.operationId = operationId ?? this.operationId;
        if (taskId && requestId) this.requestIds.add(requestId);
        break;
      case 'delta': {
        if (this.phase === 'waiting_curation') return;
        const text = textOf(data, 'text');
        this.text += text ?? '';
        if (event.patchDelta) this.patch = mergePatchDelta(this.patch, event.patchDelta);
        if (text || event.patchDelta) this.listener.onProgress(this.text, this.patch);
        if (event.responseItem) await this.take(event.responseItem);
        break;
      }
      case 'completed':
        this.complete(data);
        break;
      case 'failed':
        this.failWith(textOf(data, 'message') ?? 'The Agent request failed.', textOf(data, 'code'));
        break;
    }
    // Deltas aren't noted: the next start has them replayed. Questions are noted once they are kept.
    const isNews = eventName !== 'delta' || event.responseItem || isStart;
    if (isNews && this.phase !== 'waiting_curation') this.note();
  }

  fail(error: unknown, isUnasked = false): void {
    this.giveOut({ status: 'error', text: failureText(error), ...(isUnasked && { isUnasked }) });
  }

  loseHistory(): void {
    this.failWith('The Agent event history could not be resumed. Please send the request again.', REPLAY_RESET);
  }

  override missBeginning(eventId: string | null): void {
    if (this.startEventId !== null) return;
    this.startEventId = eventId;
    this.hasGap = true;
    if (this.earlier && this.phase === 'running') {
      // The turn may have ended while the application was closed.
      this.isConfirmed = false;
      this.startWaiting();
    }
    this.note();
  }

  cancel(): void {
    this.giveOut({ status: 'cancelled', text: 'Cancelled.' });
  }

  /** Ends without an outcome: whoever waits for one belongs to another account. */
  abandon(): void {
    this.phase = 'terminal';
    this.stopWaiting();
    this.endWork();
  }

  protected hearNothing(minutes: number): void {
    const isLast = minutes >= LONGEST_SILENCE;
    if (isLast && this.isConfirmed) this.failWith('The Agent stopped responding. Please try again.');
    else if (isLast) this.end();
    else if (minutes === 1 && !this.isConfirmed) this.giveOut({ status: 'unconfirmed' });
    if (!isLast) this.hearAgain();
  }

  /** A connection can die without a word. What the service has said meanwhile comes with the next one. */
  private hearAgain(): void {
    const { stream, feed } = this.parts;
    stream.rewind(feed.lastEventId ?? this.start).catch((error: unknown) => {
      console.warn('Could not open the Agent event stream again.', error);
    });
  }

  /** The reply can come after any event, even the last. */
  private accepted({ taskId, requestId }: Pick<AgentAccepted, 'taskId' | 'requestId'>): void {
    this.taskId = taskId;
    this.isConfirmed = true;
    this.requestIds.add(requestId);
    this.note();
  }

  /** The turn itself doesn't need what is noted once it has been sent. */
  private note(written = this.record()): void {
    written.catch((error: unknown) => console.warn('Could not write the Agent task journal.', error));
  }

  private async forget(): Promise<void> {
    await this.parts.journal?.clear(this.owner, this.startId);
  }

  /** What a later run has to know to hear the rest. */
  private async record(failureCode?: string): Promise<void> {
    // A later run has to send the answers again, unless the service is known to have them.
    const isAnswering = this.pendingInteractionId !== null && this.phase !== 'waiting_curation';
    if ((this.isOver || isAnswering) && !failureCode) return;
    const { accountId, ...owner } = this.owner;
    await this.parts.journal?.save({
      ...owner,
      taskId: this.taskId,
      operationId: this.operationId,
      requestIds: [...this.requestIds],
      pendingInteractionId: this.pendingInteractionId,
      answeredInteractionIds: [...this.answered],
      phase: this.phase,
      lastEventId: this.lastEventId,
      lastSequence: this.lastSequence,
      ...(failureCode && { failureCode }),
      createdAt: this.createdAt,
      updatedAt: nowIso(),
      ...(accountId && { accountId }),
      ...(this.startEventId && { resumeEventId: this.startEventId }),
    });
  }

  private async take(item: AgentResponseItem): Promise<void> {
    if (this.isOver || this.phase === 'waiting_patch') return;
    if (item.responseType === 'answer') {
      const isPatch = item.answerKind === 'patch';
      if (isPatch && !item.patch) throw new Error('The Agent returned an invalid patch answer.');
      this.answer = item;
      if (isPatch) this.phase = 'waiting_patch';
      return;
    }
    const { interactionId } = item;
    const isAnswered = this.answered.has(interactionId);
    if (item.responseType !== 'curation_request') {
      if (!isAnswered) await this.answerAgent(item);
    } else if (this.done.has(interactionId) || this.pendingInteractionId === interactionId) {
      return;
    } else if (isAnswered) {
      this.done.add(interactionId);
      this.beginAfresh();
    } else {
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
    }
  }

  private beginAfresh(): void {
    this.text = '';
    this.patch = undefined;
    this.answer = null;
    this.outcome = undefined;
  }

  private async answerAgent(item: CodeRequestItem | HistoryRequestItem): Promise<void> {
    const { interactionId } = item;
    const answer = answerQuestions(item, this.listener.sourceResolver, (file, { queryId, path }) => {
      const delivery = { taskId: this.knownTaskId(), interactionId, queryId, path };
      const upload = () => this.parts.api.uploadFile(this.owner.localProjectId, file, delivery);
      return sendUntilAnswered(upload, () => !this.isOver);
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
      mayHaveArrived: this.earlier !== undefined,
      isWanted: () => !this.isOver,
    });
    this.answered.add(interactionId);
    if (this.pendingInteractionId === interactionId) this.pendingInteractionId = null;
    if (accepted) this.accepted(accepted);
    else this.note();
  }

  private knownTaskId(): string {
    if (!this.taskId) throw new Error('Agent task id is missing.');
    return this.taskId;
  }

  private complete(data: Fields): void {
    const { answer, text, operationId } = this;
    if (!answer) {
      if (this.hasGap) this.loseHistory();
      else this.failWith('The Agent completed without an answer.');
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

  private giveOut(outcome: AgentOutcome): void {
    if (this.isOver) return;
    this.outcome = outcome;
    const kept = this.listener.onOutcome(outcome);
    if (outcome.status === 'unconfirmed') return;
    if (outcome.status === 'needs_curation') {
      this.stopWaiting();
      void kept.then(() => this.note());
    } else {
      this.end(kept, outcome.status === 'error' ? outcome.code : undefined);
    }
  }

  /** The journal of a turn stays until its outcome is kept: the application may be closed before. */
  private end(kept: Promise<unknown> = Promise.resolve(), code?: string): void {
    this.abandon();
    this.parts.onEnd(this);
    void kept.then(() => this.note(code === REPLAY_RESET ? this.record(code) : this.forget()));
  }
}
