// Relays every agent event of the signed-in member. All pages and views share one connection, which resumes after the
// last event that the page has acknowledged as applied.

import { Backoff } from '../../shared/backoff';
import { BRIDGE_CHANNELS, type UnifiedAgentStreamEvent, type UnifiedAgentStreamOps } from '../../shared/bridge';
import { errorMessage } from '../../shared/errorMessage';
import type { SseFrame } from '../../shared/sseFrameParser';
import type { OpHandlers } from '../ops';
import type { PageSender } from '../shell/shell';
import { acceptedLocale, type EventStreamSource, readEventStream, textOrNull } from './eventStream';

const PATH = '/agent/events';

interface Holder {
  references: number;
  unwatch: () => void;
}

interface Relay {
  holders: Map<PageSender, Holder>;
  /** The connection or the wait in progress. */
  attempt: AbortController;
  /** The last event that the page has applied; null starts at the live end. */
  cursor: string | null;
  locale: string | null;
}

export class UnifiedAgentSseManager {
  private readonly source: EventStreamSource;
  private relay: Relay | null = null;

  constructor(source: EventStreamSource) {
    this.source = source;
  }

  readonly ops: OpHandlers<UnifiedAgentStreamOps> = {
    unifiedAgentSseAcquire: ({ locale, lastAppliedEventId }, page) => {
      this.acquire(page, textOrNull(locale), textOrNull(lastAppliedEventId));
      return { running: true };
    },
    unifiedAgentSseRelease: (_args, page) => {
      const holder = this.relay?.holders.get(page);
      if (holder && holder.references > 1) holder.references -= 1;
      else this.detach(page);
      return { running: this.relay !== null };
    },
    unifiedAgentSseSetLocale: ({ locale }) => {
      const wanted = acceptedLocale(locale);
      if (this.relay && this.relay.locale !== wanted) {
        this.relay.locale = wanted;
        this.relay.attempt.abort();
      }
      return { running: this.relay !== null };
    },
    unifiedAgentSseAck: ({ eventId }) => {
      if (typeof eventId !== 'string' || !eventId) return { acknowledged: false };
      if (this.relay && isAtOrAfter(eventId, this.relay.cursor)) this.relay.cursor = eventId;
      return { acknowledged: true };
    },
    unifiedAgentSseStopAll: () => {
      this.stopAll();
      return { running: false };
    },
  };

  stopAll(): void {
    const relay = this.relay;
    if (!relay) return;
    this.relay = null;
    relay.attempt.abort();
    send(relay, { type: 'status', state: 'closed' });
    for (const { unwatch } of relay.holders.values()) unwatch();
  }

  private acquire(page: PageSender, locale: string | null, lastAppliedEventId: string | null): void {
    const relay = this.relay;
    if (!relay) {
      this.relay = { holders: new Map(), attempt: new AbortController(), cursor: lastAppliedEventId, locale };
      this.hold(this.relay, page);
      this.run(this.relay).catch(console.error);
      return;
    }
    this.hold(relay, page);
    relay.locale = locale ?? relay.locale;
    if (lastAppliedEventId !== null && isAtOrAfter(lastAppliedEventId, relay.cursor)) {
      relay.cursor = lastAppliedEventId;
      relay.attempt.abort();
    }
  }

  private hold({ holders }: Relay, page: PageSender): void {
    const holder = holders.get(page);
    if (holder) holder.references += 1;
    // A page that is gone can't give its references back.
    else holders.set(page, { references: 1, unwatch: page.onDestroyed(() => this.detach(page)) });
  }

  private detach(page: PageSender): void {
    const holders = this.relay?.holders;
    holders?.get(page)?.unwatch();
    holders?.delete(page);
    if (holders?.size === 0) this.stopAll();
  }

  private async run(relay: Relay): Promise<void> {
    const backoff = new Backoff();
    while (this.relay === relay) {
      const detail = await this.connect(relay, backoff);
      if (this.relay !== relay) return;
      send(relay, { type: 'status', state: 'reconnecting', detail });
      relay.attempt = new AbortController();
      await backoff.wait(relay.attempt.signal);
    }
  }

  /** Answers why the connection ended. */
  private async connect(relay: Relay, backoff: Backoff): Promise<string> {
    const baseUrl = this.source.getBaseUrl();
    if (baseUrl === null) return 'API proxy is not configured';
    relay.attempt = new AbortController();
    const reason = await readEventStream(this.source.session, {
      name: 'Unified Agent SSE',
      url: baseUrl + PATH,
      locale: relay.locale,
      lastEventId: relay.cursor,
      signal: relay.attempt.signal,
      onOpen: () => {
        backoff.reset();
        send(relay, { type: 'status', state: 'open' });
      },
      onFrame: (frame) => {
        // The cursor has expired, and the service names a new one: a retry with the old one would end the same way.
        relay.cursor = resetCursor(frame) ?? relay.cursor;
        send(relay, { type: 'message', eventId: frame.id, eventName: frame.event ?? null, data: frame.data });
      },
      caughtUp: () => Promise.all([...relay.holders.keys()].map((page) => page.caughtUp())),
    }).then(() => 'stream ended by server', errorMessage);
    return backoff.describe(reason, relay.cursor);
  }
}

function send({ holders }: Relay, event: UnifiedAgentStreamEvent): void {
  for (const page of holders.keys()) page.send(BRIDGE_CHANNELS.unifiedAgentEvent, event);
}

function resetCursor({ data }: SseFrame): string | null {
  try {
    const payload = JSON.parse(data) as { type?: unknown; resume_from_event_id?: unknown } | null;
    return payload?.type === 'replay_reset' ? textOrNull(payload.resume_from_event_id) : null;
  } catch {
    return null; // the page judges what it can't read
  }
}

/** Ids are a timestamp and a sequence, "1700000000000-12"; others are compared as texts. */
function isAtOrAfter(candidate: string, current: string | null): boolean {
  if (current === null) return true;
  const [one, other] = [eventPosition(candidate), eventPosition(current)];
  if (!one || !other) return candidate >= current;
  return one.timestamp === other.timestamp ? one.sequence >= other.sequence : one.timestamp > other.timestamp;
}

function eventPosition(eventId: string): { timestamp: number; sequence: number } | null {
  const [timestamp, sequence] = eventId.split('-').map((part) => (part ? Number(part) : Number.NaN));
  return Number.isFinite(timestamp) && Number.isFinite(sequence)
    ? { timestamp: timestamp!, sequence: sequence! }
    : null;
}
