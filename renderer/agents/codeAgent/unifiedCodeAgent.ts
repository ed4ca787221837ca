import { presentAccountId } from '../../core/sessionStore';
import type { ReadSession } from '../../projects/link/sessionSnapshot';
import { AgentEventFeed } from './agentEventFeed';
import type { UnifiedAgentEventStream } from './agentEventStream';
import { newAgentRequestId } from './agentOperation';
import type { AgentModelOption, AgentTurnRequest } from './agentRequests';
import type { AgentTaskJournal, AgentTaskJournalEntry } from './agentTaskJournal';
import { AgentTurn, type TurnParts } from './agentTurn';
import { earliestStart } from './eventIds';
import { SummaryRun } from './summaryRun';
import type {
  AgentTurnInput,
  ContinuedInteraction,
  EditorListener,
  EditorScope,
  SummaryResult,
  TurnListener,
  UnifiedAgent,
} from './unifiedAgent';
import type { UnifiedAgentApi } from './unifiedAgentApi';
import { uploadUserContent } from './uploadUserContent';

interface AgentParts {
  api: UnifiedAgentApi;
  stream: UnifiedAgentEventStream;
  journal?: AgentTaskJournal;
  session: ReadSession;
}

export class UnifiedCodeAgent implements UnifiedAgent {
  private readonly feed: AgentEventFeed;
  private readonly turnParts: TurnParts;
  /** In the order in which they began. */
  private readonly turns = new Set<AgentTurn>();
  private readonly summaries = new Set<SummaryRun>();
  /** What binds the next turn of a session to its last summary. */
  private readonly usageGroups = new Map<string, string>();
  private modelOptions: AgentModelOption[] = [];
  private refreshing: Promise<AgentModelOption[]> | null = null;
  /** Workbenches open and close in turn. */
  private editors: Promise<void> = Promise.resolve();

  constructor(private readonly parts: AgentParts) {
    const { api, stream, journal } = parts;
    this.feed = new AgentEventFeed(stream);
    this.turnParts = { api, stream, journal, feed: this.feed, onEnd: (turn) => this.remove(turn) };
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

  enterEditor(scope: EditorScope, listener: EditorListener): Promise<void> {
    return this.inTurn(async () => {
      const { stream, journal } = this.parts;
      const { entries = [], isDamaged = false } = (await journal?.load(scope)) ?? {};
      const own = entries.filter((entry) => this.canGoOn(entry));
      const earlier = own.flatMap((entry) => this.resume(entry, listener));
      listener.onKnown({ turns: entries, isDamaged });
      const running = earlier.filter(({ phase }) => phase !== 'waiting_curation');
      const start = earliestStart(running.map((turn) => turn.start));
      try {
        // Others who hold the stream get duplicates, which they ignore.
        if (start && stream.isHeld) await stream.rewind(start);
        await Promise.all(running.map((turn) => turn.listen(start ?? null)));
        await stream.connect(own[0]?.lastEventId ?? this.feed.lastEventId ?? this.feed.earlyStart);
      } catch (error) {
        for (const turn of earlier) this.drop(turn);
        throw error;
      }
    });
  }

  leaveEditor(): Promise<void> {
    return this.inTurn(() => this.parts.stream.disconnect());
  }

  runTurn(input: AgentTurnInput, listener: TurnListener): void {
    const { sessionId, localProjectId, pluginType, messageId } = input;
    const { accountId } = this.parts.session();
    const owner = { sessionId, localProjectId, pluginType, accountId, messageId };
    const turn = new AgentTurn(this.turnParts, owner, listener);
    // From here on it can be stopped, and no event is too early for it.
    this.add(turn);
    this.start(turn, input).catch((error: unknown) => turn.fail(error));
  }

  continueInteraction(
    { sessionId, interactionId, messageId, input }: ContinuedInteraction,
    listener: TurnListener,
  ): void {
    const turn = this.turnsOf(sessionId).find((each) => each.awaits(interactionId));
    const text = 'This Agent interaction is no longer waiting for an answer.';
    if (turn) void turn.goOn(interactionId, messageId, input, listener);
    else void listener.onOutcome({ status: 'error', text });
  }

  cancel(sessionId: string): void {
    this.endTurns(sessionId);
  }

  async summarize({
    requestId = newAgentRequestId('req-summary'),
    onText,
    ...given
  }: Parameters<UnifiedAgent['summarize']>[0]): Promise<SummaryResult> {
    const { api, stream } = this.parts;
    const request = { ...given, requestId };
    const run = new SummaryRun(request, { stream, onText, onEnd: (ended) => this.removeSummary(ended) });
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
    this.usageGroups.clear();
    this.modelOptions = [];
    this.refreshing = null;
  }

  dispose(): void {
    this.feed.end();
    for (const turn of this.turns) turn.cancel();
    for (const run of this.summaries) run.fail(new Error('Disposed.'));
  }

  private async start(turn: AgentTurn, input: AgentTurnInput): Promise<void> {
    let choice: ModelChoice;
    try {
      choice = chooseModel(await this.refreshModelOptions(), input);
    } catch (error) {
      return turn.fail(error, true);
    }
    if (turn.isOver) return;
    const { api } = this.parts;
    const { sessionId, localProjectId, mode, contextManifest, context, messageId } = input;
    this.endTurns(sessionId, turn);
    await turn.listen(this.feed.lastEventId);
    const { content, attachmentIds } = await uploadUserContent(input.input, {
      uploadFile: (file) => api.uploadFile(localProjectId, file),
      discard: (ids) => this.discard(ids),
    });
    // Without an event to resume after, nobody would hear how it begins.
    if (this.feed.lastEventId === null) await this.parts.stream.whenLive();
    await turn.begin(async () => {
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
        userInput: { messageId, content },
      });
      if (this.usageGroups.get(sessionId) === usageGroupId) this.usageGroups.delete(sessionId);
      return accepted;
    });
    if (turn.outcome?.status === 'error' || turn.outcome?.status === 'cancelled') await this.discard(attachmentIds);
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

  /** Not from another account's turn, nor where the service has forgotten it. */
  private canGoOn({ failureCode, accountId }: AgentTaskJournalEntry): boolean {
    const { accountId: current } = this.parts.session();
    return !failureCode && (presentAccountId(accountId) ?? current) === current;
  }

  private resume(entry: AgentTaskJournalEntry, listener: EditorListener): AgentTurn[] {
    const { accountId, localProjectId, pluginType, sessionId, messageId, requestIds, phase } = entry;
    const isKnown = [...this.turns].some(({ startId }) => startId === requestIds[0]);
    if (isKnown || !accountId) return [];
    const taker = listener.resume({ sessionId, messageId, isWaiting: phase === 'waiting_curation' });
    if (!taker) return [];
    const owner = { sessionId, localProjectId, pluginType, accountId: presentAccountId(accountId), messageId };
    const turn = new AgentTurn(this.turnParts, owner, taker.listener, entry, taker);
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

  /** An answer that nobody can be sure of is not given up: it may be paid for. */
  private endTurns(sessionId: string, except?: AgentTurn): void {
    for (const turn of this.turnsOf(sessionId)) if (turn !== except && !turn.isDoubtful) turn.cancel();
  }

  private turnsOf(sessionId: string): AgentTurn[] {
    return [...this.turns].filter(({ owner }) => owner.sessionId === sessionId);
  }

  private inTurn<T>(step: () => Promise<T>): Promise<T> {
    const done = this.editors.then(step);
    this.editors = done.then(
      () => {},
      () => {},
    );
    return done;
  }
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
