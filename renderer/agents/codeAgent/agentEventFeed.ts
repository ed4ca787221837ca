import { z } from 'zod';
import { DraftsOnDisk } from '../../core/draftsOnDisk';
import { logAgentError } from './agentDebugLog';
import type { UnifiedAgentEvent } from './agentEvent';
import type { UnifiedAgentEventStream } from './agentEventStream';
import type { AgentOperation } from './agentOperation';
import type { EarlyStart } from './eventIds';

/** The last event that each account has heard, for the next start: a service may know no other place to begin at. */
const heard = new DraftsOnDisk('quorvel_agent_events_v1', z.string());
const STREAM = 'agent';

/** Throttles the acknowledgements: a change of a file can be hundreds of events. */
const ACKNOWLEDGE_AFTER_MS = 100;

/**
 * Brings each event to the operation that it is of. They are applied one at a time, in the order in which they came,
 * and acknowledged a moment later: after a reconnect some come again, and the duplicates are ignored.
 */
export class AgentEventFeed {
  /** The last event that was applied here, and after which the stream tells everything that is still to come. */
  lastEventId: string | null = null;
  /** Ends the subscription. */
  readonly end: () => void;
  private readonly operations = new Set<AgentOperation>();
  private queue: Promise<void> = Promise.resolve();
  private era = 0;
  private acknowledging: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly stream: Pick<UnifiedAgentEventStream, 'subscribe' | 'acknowledgeApplied' | 'rewind'>) {
    this.end = stream.subscribe((event) => this.enqueue(() => this.handle(event)));
  }

  /** Before all that is told of what nobody has heard of yet; null until the account has heard something at all. */
  get earlyStart(): EarlyStart | null {
    const before = heard.find(STREAM);
    return before ? { before } : null;
  }

  add(operation: AgentOperation): void {
    this.operations.add(operation);
  }

  remove(operation: AgentOperation): void {
    this.operations.delete(operation);
  }

  /** For another account. What still waits here comes again when its own account does. */
  startAfresh(): void {
    this.era += 1;
    this.lastEventId = null;
    // Its place in the stream means nothing in that of the next account.
    clearTimeout(this.acknowledging);
    this.acknowledging = undefined;
    this.operations.clear();
  }

  /** Runs between two events. */
  enqueue(step: () => Promise<void>): void {
    const { era } = this;
    this.queue = this.queue
      .then(() => (era === this.era ? step() : undefined))
      .catch((error: unknown) => logAgentError('unified Agent event queue', error));
  }

  private async handle(event: UnifiedAgentEvent): Promise<void> {
    const { era } = this;
    const { eventId } = event;
    if (event.isStartUnknown) {
      const start = this.lastEventId ?? eventId;
      for (const operation of this.operations) operation.missBeginning(start);
      // Others had come as far as this before the stream was begun again.
      if (this.lastEventId !== null) return this.stream.rewind(this.lastEventId);
    } else if (event.eventName === 'replay_reset') {
      for (const operation of [...this.operations]) operation.loseHistory();
    } else {
      const operation = this.find(event);
      if (operation?.hears(event)) await this.apply(operation, event);
    }
    if (era === this.era && eventId !== null) this.acknowledge(eventId);
  }

  private acknowledge(eventId: string): void {
    this.lastEventId = eventId;
    this.acknowledging ??= setTimeout(() => {
      this.acknowledging = undefined;
      heard.keep(STREAM, this.lastEventId);
      this.stream
        .acknowledgeApplied(this.lastEventId ?? eventId)
        .catch((error: unknown) => logAgentError('unified Agent acknowledgement', error));
    }, ACKNOWLEDGE_AFTER_MS);
  }

  private async apply(operation: AgentOperation, event: UnifiedAgentEvent): Promise<void> {
    try {
      await operation.apply(event);
    } catch (error) {
      logAgentError('unified Agent event', error);
      operation.fail(error);
    }
  }

  private find({ operationId, requestId, taskId }: UnifiedAgentEvent): AgentOperation | undefined {
    const known = [...this.operations];
    return (
      (operationId && known.find((operation) => operation.operationId === operationId)) ||
      (requestId && known.find(({ requestIds }) => requestIds.has(requestId))) ||
      (taskId && known.find((operation) => operation.taskId === taskId)) ||
      undefined
    );
  }
}
