import type { UnifiedAgentEvent } from './agentEvent';
import type { UnifiedAgentEventStream } from './agentEventStream';
import type { StreamStart } from './eventIds';

const MINUTE_MS = 60_000;
/** The timeout: after so many minutes without an event the service isn't waited for any more. */
export const LONGEST_SILENCE = 15;

/** Something that the service was asked for, and whose course it tells in events. */
export abstract class AgentOperation {
  /** The ids by which events name it. */
  readonly requestIds = new Set<string>();
  taskId: string | null = null;
  operationId: string | null = null;

  protected lastSequence: number | null = null;
  private readonly seenEventIds = new Set<string>();
  private silentMinutes = 0;
  private timer: ReturnType<typeof setInterval> | undefined;
  private listening: Promise<void> | null = null;

  constructor(private readonly stream: Pick<UnifiedAgentEventStream, 'connect' | 'disconnect'>) {}

  abstract apply(event: UnifiedAgentEvent): Promise<void>;
  abstract fail(error: unknown): void;
  /** The service no longer knows what has happened since the last event. */
  abstract loseHistory(): void;
  /** The service tells nothing that came before this event. What comes after it can still be heard. */
  missBeginning(_eventId: string | null): void {}
  /** Called after every minute of silence. */
  protected abstract hearNothing(minutes: number): void;

  /** Drops duplicates, since the stream repeats events after a reconnect. A new one counts as heard from now on. */
  hears({ eventId, sequence }: UnifiedAgentEvent): boolean {
    if (eventId !== null && this.seenEventIds.has(eventId)) return false;
    if (eventId !== null) this.seenEventIds.add(eventId);
    if (sequence !== null && this.lastSequence !== null && sequence <= this.lastSequence) return false;
    this.lastSequence = sequence ?? this.lastSequence;
    this.silentMinutes = 0;
    return true;
  }

  /** Holds the stream until `stopWaiting`, whoever else leaves it. Fails when nothing could be heard. */
  listen(start: StreamStart): Promise<void> {
    this.listening ??= this.stream.connect(start);
    return this.listening;
  }

  /** Counts minute by minute: however long the computer sleeps, that is one. */
  protected startWaiting(): void {
    clearInterval(this.timer);
    this.silentMinutes = 0;
    this.timer = setInterval(() => {
      this.silentMinutes += 1;
      this.hearNothing(this.silentMinutes);
    }, MINUTE_MS);
  }

  protected stopWaiting(): void {
    clearInterval(this.timer);
    const { listening } = this;
    this.listening = null;
    listening?.then(() => this.stream.disconnect()).catch(() => {});
  }
}

let requests = 0;

export function newAgentRequestId(prefix: 'req-agent' | 'req-continue' | 'req-summary'): string {
  requests += 1;
  return `${prefix}-${Date.now().toString(36)}-${requests.toString(36)}`;
}
