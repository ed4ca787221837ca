import { ApiError } from '../../core/api/apiError';
import type { ReadSession } from '../../projects/link/sessionSnapshot';
import { AgentEventFeed } from './agentEventFeed';
import type { UnifiedAgentEventStream } from './agentEventStream';
import { newAgentRequestId } from './agentOperation';
import type { AgentModelOption, AgentTurnRequest } from './agentRequests';
import type { AgentTaskJournal, AgentTaskJournalEntry } from './agentTaskJournal';
import { AgentTurn, REPLAY_RESET, type TurnParts } from './agentTurn';
import { earliestEventId } from './eventIds';
import { SummaryRun } from './summaryRun';
import type {
  AgentOutcome,
  AgentSessionView,
  AgentTurnInput,
  AgentTurnView,
  ContinuedInteraction,
  EditorScope,
  SummaryResult,
  UnifiedAgent,
} from './unifiedAgent';
import type { UnifiedAgentApi } from './unifiedAgentApi';
import { uploadUserContent } from './uploadUserContent';

const OPERATION_TIMEOUT_MS = 900_000;

interface AgentParts {
  api: UnifiedAgentApi;
  stream: UnifiedAgentEventStream;
  journal?: AgentTaskJournal;
  session: ReadSession;
  timeoutMs?: number;
}

export class UnifiedCodeAgent implements UnifiedAgent {
  private readonly feed: AgentEventFeed;
  private readonly turnParts: TurnParts;
  /** In the order in which they began. A session has a second one only while the models for it are being read. */
  private readonly turns = new Set<AgentTurn>();
  private readonly summaries = new Set<SummaryRun>();
  /** Turns that ended while nobody was looking, by session. */
  private readonly unseen = new Map<string, AgentTurn>();
  /** What binds the next turn of a session to its last summary. */
  private readonly usageGroups = new Map<string, string>();
  private modelOptions: AgentModelOption[] = [];
  private refreshing: Promise<AgentModelOption[]> | null = null;
  /** Workbenches open and close in turn. For each that is open: whether it holds the stream. */
  private editors: Promise<void> = Promise.resolve();
  private readonly holdsStream: boolean[] = [];

  constructor(private readonly parts: AgentParts) {
    const { api, stream, journal, timeoutMs = OPERATION_TIMEOUT_MS } = parts;
    this.feed = new AgentEventFeed(stream);
    this.turnParts = { api, stream, journal, timeoutMs, feed: this.feed, onEnd: (...end) => this.keepEnd(...end) };
  }

  getModelOptions(): AgentModelOption[] {
    return this.modelOptions;
  }

  refreshModelOptions(): Promise<AgentModelOption[]> {
    this.refreshing ??= this.readModels().finally(() => {
      this.refreshing = null;
    });
    return this.refreshing;
  }

  enterEditor(scope: EditorScope): Promise<void> {
    return this.inTurn(async () => {
      let isHeld = false;
      const earlier: AgentTurn[] = [];
      try {
        const entries = await this.readJournal(scope);
        for (const entry of entries) earlier.push(...this.takeUp(entry));
        const from = earliestEventId(earlier.map(({ resumeEventId }) => resumeEventId));
        await this.parts.stream.connect(from ?? entries[0]?.lastEventId ?? null);
        isHeld = true;
        await Promise.all(earlier.map((turn) => turn.listen(null)));
      } catch (error) {
        for (const turn of earlier) this.drop(turn);
        throw error;
      } finally {
        this.holdsStream.push(isHeld);
      }
    });
  }

  leaveEditor(): Promise<void> {
    return this.inTurn(async () => {
      if (this.holdsStream.shift()) await this.parts.stream.disconnect();
    });
  }

  runTurn(input: AgentTurnInput): Promise<AgentOutcome> {
    const { sessionId, localProjectId, pluginType, sourceResolver } = input;
    const { accountId } = this.parts.session();
    const turn = new AgentTurn(this.turnParts, { sessionId, localProjectId, pluginType, accountId }, sourceResolver);
    turn.view = viewOf(input);
    // From here on it can be stopped, left and looked at, and no event is too early for it.
    this.add(turn);
    const outcome = turn.nextOutcome();
    return Promise.race([outcome, this.start(turn, input).then(() => outcome)]);
  }

  continueInteraction({
    sessionId,
    interactionId,
    input,
    sourceResolver,
    ...view
  }: ContinuedInteraction): Promise<AgentOutcome> {
    const turn = this.turnOf(sessionId);
    if (turn?.awaits(interactionId)) return turn.goOn(interactionId, input, sourceResolver, viewOf(view));
    const text = 'This Agent interaction is no longer waiting for an answer.';
    return Promise.resolve({ status: 'error', text });
  }

  attachSession(sessionId: string, view: AgentSessionView) {
    const turn = this.turnOf(sessionId);
    if (turn) return { ...turn.attach(view), detach: () => turn.detach(view) };
    const ended = this.unseen.get(sessionId);
    if (!ended?.outcome) return null;
    this.unseen.delete(sessionId);
    this.parts.journal?.clear(ended.owner);
    const { phase, outcome } = ended;
    return { phase, text: outcome.text, patchDeltas: [], outcome, detach: () => {} };
  }

  detachSession(sessionId: string): void {
    this.turnOf(sessionId)?.detach();
  }

  cancel(sessionId: string): void {
    this.turnOf(sessionId)?.cancel();
  }

  async summarize({
    requestId = newAgentRequestId('req-summary'),
    onText,
    ...given
  }: Parameters<UnifiedAgent['summarize']>[0]): Promise<SummaryResult> {
    const { api, stream } = this.parts;
    const { timeoutMs } = this.turnParts;
    const request = { ...given, requestId };
    const run = new SummaryRun(request, { stream, timeoutMs, onText, onEnd: (ended) => this.removeSummary(ended) });
    this.summaries.add(run);
    this.feed.add(run);
    try {
      await run.listen(this.feed.lastEventId);
      const { operationId, usageGroupId } = await api.startSummary(request);
      if (usageGroupId) this.usageGroups.set(request.sessionId, usageGroupId);
      run.operationId ??= operationId;
    } catch (error) {
      run.fail(error);
    }
    return run.result;
  }

  /**
   * Another account signs in, or nobody. Turns go on at the service; their journals bring them back when their account
   * opens the workbench again.
   */
  leaveAccount(): void {
    this.feed.startAfresh();
    for (const turn of this.turns) turn.abandon();
    this.turns.clear();
    for (const run of this.summaries) run.fail(new Error('The account has changed.'));
    this.unseen.clear();
    this.usageGroups.clear();
    this.modelOptions = [];
    this.refreshing = null;
  }

  dispose(): void {
    this.feed.end();
    for (const turn of this.turns) turn.cancel();
    for (const run of this.summaries) run.fail(new Error('Disposed.'));
  }

  /** Rejects only when there is no model to ask. */
  private async start(turn: AgentTurn, input: AgentTurnInput): Promise<void> {
    let choice: ModelChoice;
    try {
      choice = chooseModel(await this.refreshModelOptions(), input);
    } catch (error) {
      if (turn.isOver) return;
      this.drop(turn);
      throw error;
    }
    if (turn.isOver) return;
    const { sessionId } = input;
    for (const earlier of this.turns) if (earlier !== turn && earlier.owner.sessionId === sessionId) earlier.cancel();
    this.unseen.delete(sessionId);

    const attachmentIds: string[] = [];
    try {
      await this.send(turn, input, choice, attachmentIds);
    } catch (error) {
      // The events have told already that the service took the request: only its reply was lost.
      const isUnderWay = turn.taskId !== null && error instanceof ApiError && error.status === 0;
      if (!isUnderWay) turn.fail(error);
    }
    if (turn.outcome?.status === 'error' || turn.outcome?.status === 'cancelled') await this.discard(attachmentIds);
  }

  /** Names what it has uploaded as soon as it is there. */
  private async send(turn: AgentTurn, input: AgentTurnInput, choice: ModelChoice, attachmentIds: string[]) {
    const { api } = this.parts;
    const { sessionId, localProjectId, mode, contextManifest, context, messageId } = input;
    await turn.listen(this.feed.lastEventId);
    const uploaded = await uploadUserContent(input.input, {
      uploadFile: (file) => api.uploadFile(localProjectId, file),
      discard: (ids) => this.discard(ids),
    });
    attachmentIds.push(...uploaded.attachmentIds);
    if (turn.isOver) return;
    const usageGroupId = this.usageGroups.get(sessionId);
    const accepted = await api.start({
      action: 'start',
      requestId: turn.startId,
      localProjectId,
      sessionId,
      ...choice,
      ...(usageGroupId && { usageGroupId }),
      mode,
      contextManifest,
      context,
      userInput: { messageId, content: uploaded.content },
    });
    if (this.usageGroups.get(sessionId) === usageGroupId) this.usageGroups.delete(sessionId);
    turn.accepted(accepted);
  }

  private async discard(attachmentIds: readonly string[]): Promise<void> {
    await Promise.allSettled(attachmentIds.map((id) => this.parts.api.deleteFile(id)));
  }

  private async readModels(): Promise<AgentModelOption[]> {
    this.modelOptions = await this.parts.api.listModels().catch((error: unknown) => {
      this.modelOptions = [];
      throw error;
    });
    return this.modelOptions;
  }

  /** Without what the stream can't go on from: another account's events, and those that the service has forgotten. */
  private async readJournal(scope: EditorScope): Promise<AgentTaskJournalEntry[]> {
    const entries = (await this.parts.journal?.load(scope)) ?? [];
    const { accountId } = this.parts.session();
    return entries.filter((entry) => !entry.failureCode && (entry.accountId ?? accountId) === accountId);
  }

  /** A turn that an earlier run was closed in. The stream has to be opened for it, since it tells nothing twice. */
  private takeUp(entry: AgentTaskJournalEntry): AgentTurn[] {
    const isKnown = this.turnOf(entry.sessionId) !== undefined || this.unseen.has(entry.sessionId);
    if (isKnown || !entry.accountId || !entry.resumeEventId || this.parts.stream.isHeld) return [];
    const turn = AgentTurn.takeUp(this.turnParts, entry);
    this.add(turn);
    return [turn];
  }

  private add(turn: AgentTurn): void {
    this.turns.add(turn);
    this.feed.add(turn);
  }

  private remove(turn: AgentTurn): void {
    this.turns.delete(turn);
    this.feed.remove(turn);
  }

  private drop(turn: AgentTurn): void {
    this.remove(turn);
    turn.abandon();
  }

  private removeSummary(run: SummaryRun): void {
    this.summaries.delete(run);
    this.feed.remove(run);
  }

  private turnOf(sessionId: string): AgentTurn | undefined {
    return [...this.turns].findLast(({ owner }) => owner.sessionId === sessionId);
  }

  /** The journal of a turn stays until its outcome was seen: the application may be closed before. */
  private keepEnd(turn: AgentTurn, isSeen: boolean): void {
    this.remove(turn);
    const { outcome, owner } = turn;
    const isCancelled = outcome?.status === 'cancelled';
    if (!isSeen && !isCancelled) this.unseen.set(owner.sessionId, turn);
    if (outcome?.status === 'error' && outcome.code === REPLAY_RESET) turn.record(REPLAY_RESET);
    else if (isSeen || isCancelled) this.parts.journal?.clear(owner);
  }

  private inTurn(step: () => Promise<void>): Promise<void> {
    const done = this.editors.then(step);
    this.editors = done.catch(() => {});
    return done;
  }
}

/** Nobody looks at a turn that was begun without a view. */
function viewOf({ onText, onPatchDelta }: AgentTurnView): AgentTurnView | null {
  return onText || onPatchDelta ? { onText, onPatchDelta } : null;
}

type ModelChoice = Pick<AgentTurnRequest, 'model' | 'reasoningEffort'>;

/** What the user has chosen, as far as it is there. */
function chooseModel(models: readonly AgentModelOption[], wanted: ModelChoice): ModelChoice {
  const model = models.find(({ id }) => id === wanted.model) ?? models[0];
  if (!model) throw new Error('No agent models are currently available.');
  const { id, efforts, defaultEffort } = model;
  const isSupported = efforts.includes(wanted.reasoningEffort);
  return { model: id, reasoningEffort: isSupported ? wanted.reasoningEffort : defaultEffort };
}
