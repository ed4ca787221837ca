// Relays the progress of the signed-in user's generations to the page that asks for it.

import { Backoff } from '../../shared/backoff';
import { type ApiStreamEvent, BRIDGE_CHANNELS, type PluginProgressStreamOps } from '../../shared/bridge';
import type { OpHandlers } from '../ops';
import type { PageSender } from '../shell/shell';
import { acceptedLocale, type EventStreamSource, readEventStream } from './eventStream';

const PATH = '/plugins/sse/stream';

/**
 * Two signals with different reach: `attempt` is replaced for each connection and ends just that
 * one, while `stopped` ends the relay as a whole, including a wait between connections.
 */
interface Relay {
  page: PageSender;
  /** The connection in progress. */
  attempt: AbortController;
  stopped: AbortController;
}

export class SseStreamManager {
  private readonly source: EventStreamSource;
  /**
   * The loop in `run` compares itself with this field, so replacing or clearing it is what ends an
   * older loop.
   */
  private relay: Relay | null = null;
  /** Kept after a stop, for the next start. */
  private locale: string | null = null;

  constructor(source: EventStreamSource) {
    this.source = source;
  }

  readonly ops: OpHandlers<PluginProgressStreamOps> = {
    sseStart: ({ locale }, page) => {
      if (typeof locale === 'string') this.locale = locale;
      // A repeated start by the same page leaves its connection alone; another page takes the
      // stream over.
      if (this.relay?.page !== page) this.start(page);
      return { running: true };
    },
    sseStop: () => {
      this.stopAll();
      return { running: false };
    },
    sseSetLocale: ({ locale }) => {
      const wanted = acceptedLocale(locale);
      if (wanted !== this.locale) {
        this.locale = wanted;
        // Cuts the connection, and the loop makes the next one with the new language. During a
        // wait there is no connection to cut, so the wait runs its full length.
        this.relay?.attempt.abort();
      }
      return { running: this.relay !== null };
    },
  };

  stopAll(): void {
    const relay = this.relay;
    if (!relay) return;
    // Cleared before the aborts: the loop then finds that it is no longer current and returns
    // instead of announcing a reconnection.
    this.relay = null;
    relay.attempt.abort();
    relay.stopped.abort();
    send(relay, { type: 'status', state: 'closed' });
  }

  private start(page: PageSender): void {
    this.stopAll();
    const relay: Relay = { page, attempt: new AbortController(), stopped: new AbortController() };
    this.relay = relay;
    const stop = () => this.stopAll();
    // After a reload the page starts a new stream: the old one would keep its language.
    const unwatch = [page.onDestroyed(stop), page.onTopNavigation(stop)];
    // Without this, a page that starts streams repeatedly would gather listeners, and an old one
    // could stop a newer relay.
    relay.stopped.signal.addEventListener('abort', () => {
      for (const end of unwatch) end();
    });
    this.run(relay).catch(console.error);
  }

  private async run(relay: Relay): Promise<void> {
    const backoff = new Backoff();
    while (this.relay === relay) {
      const baseUrl = this.source.getBaseUrl();
      // Without an address the relay ends, and the page is told `closed`.
      if (baseUrl === null) return this.stopAll();
      // An aborted controller stays aborted, so each connection needs its own.
      relay.attempt = new AbortController();
      await readEventStream(this.source.session, {
        name: 'Progress SSE',
        url: baseUrl + PATH,
        locale: this.locale,
        signal: relay.attempt.signal,
        onOpen: () => {
          // A connection that opened makes the next wait short again; refused ones keep
          // lengthening it.
          backoff.reset();
          send(relay, { type: 'status', state: 'open' });
        },
        onFrame: ({ data }) => send(relay, { type: 'message', data }),
        caughtUp: () => relay.page.caughtUp(),
      }).catch(() => {}); // any failure is retried
      // Whoever replaced or stopped the relay has already sent `closed`; nothing may follow it.
      if (this.relay !== relay) return;
      send(relay, { type: 'status', state: 'reconnecting' });
      await backoff.wait(relay.stopped.signal);
    }
  }
}

const send = ({ page }: Relay, event: ApiStreamEvent): void => page.send(BRIDGE_CHANNELS.apiEvent, event);
