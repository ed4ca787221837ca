import type { JsonMap } from '../../projects/model/recordValues';
import type { UnifiedAgentEvent } from './agentEvent';
import type { UnifiedAgentEventStream } from './agentEventStream';
import { AgentOperation, LONGEST_SILENCE } from './agentOperation';
import type { SummaryRequest } from './agentRequests';
import { asFields, type Fields, numberOf, textOf } from './fields';
import type { SummaryResult } from './unifiedAgent';

interface SummaryParts {
  stream: UnifiedAgentEventStream;
  onText?(text: string): void;
  onEnd(run: SummaryRun): void;
}

/** Folds older exchanges of a session into its summary, beside the session's turns. */
export class SummaryRun extends AgentOperation {
  /** Rejects when there is no new summary. */
  readonly result: Promise<SummaryResult>;
  private latest: SummaryResult | null = null;
  private resolve: (result: SummaryResult) => void = () => {};
  private reject: (failure: unknown) => void = () => {};

  constructor(
    private readonly request: SummaryRequest,
    private readonly parts: SummaryParts,
  ) {
    super(parts.stream);
    this.requestIds.add(request.requestId);
    this.result = new Promise((resolve, reject) => {
      this.resolve = resolve;
      this.reject = reject;
    });
    // No unhandled rejection: it can fail before anybody waits for it.
    this.result.catch(() => {});
    this.startWaiting();
  }

  async apply({ eventName, data }: UnifiedAgentEvent): Promise<void> {
    const { revision } = this.request.baseSummary;
    if (eventName === 'delta') {
      const text = textOf(data, 'text');
      if (text) this.parts.onText?.(text);
      const item = asFields(data.item);
      this.latest = readSummary({ ...data, ...item, ...asFields(item?.data) }, revision) ?? this.latest;
    } else if (eventName === 'failed') {
      this.fail(new Error(textOf(data, 'message') ?? 'The summary request failed.'));
    } else if (eventName === 'completed') {
      const summary = this.latest ?? readSummary(data, revision);
      if (!summary) return this.fail(new Error('The summary completed without a replacement snapshot.'));
      this.end();
      this.resolve(summary);
    }
  }

  fail(error: unknown): void {
    this.end();
    this.reject(error);
  }

  loseHistory(): void {
    this.fail(new Error('The summary event history could not be resumed.'));
  }

  protected hearNothing(minutes: number): void {
    if (minutes >= LONGEST_SILENCE) this.fail(new Error('The summary stopped responding.'));
  }

  private end(): void {
    this.stopWaiting();
    this.parts.onEnd(this);
  }
}

/** Reads a summary from what an event tells of it; null when it isn't there yet. */
function readSummary(data: Fields, baseRevision: number): SummaryResult | null {
  const summary = asFields(data.summary) ?? {};
  const snapshotOf = (fields: Fields) => asFields(fields.snapshot) ?? asFields(fields.summary_snapshot);
  const snapshot = snapshotOf(data) ?? snapshotOf(summary);
  const revision = numberOf(data, 'revision') ?? numberOf(summary, 'revision');
  if (!snapshot || revision === null) return null;
  const base = (fields: Fields) => numberOf(fields, 'base_revision', 'baseRevision');
  const covered = (fields: Fields) => textOf(fields, 'covered_through_block_id', 'coveredThroughBlockId');
  const coveredThroughBlockId = covered(data) ?? covered(summary);
  return {
    baseRevision: base(data) ?? base(summary) ?? baseRevision,
    revision,
    ...(coveredThroughBlockId && { coveredThroughBlockId }),
    snapshot: snapshot as JsonMap,
  };
}
