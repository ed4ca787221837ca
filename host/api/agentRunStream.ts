// Relays the runs of the Godot editor agent, one stream a project. Every event moves the position from which a broken
// stream resumes.

import { Backoff } from '../../shared/backoff';
import { type AgentRunStreamEvent, type AgentRunStreamOps, BRIDGE_CHANNELS } from '../../shared/bridge';
import { errorMessage } from '../../shared/errorMessage';
import type { SseFrame } from '../../shared/sseFrameParser';
import { type OpHandlers, textArg } from '../ops';
import type { PageSender } from '../shell/shell';
import { acceptedLocale, type EventStreamSource, readEventStream, textOrNull } from './eventStream';

interface Relay {
  projectId: string;
  page: PageSender;
  /** The connection in progress. */
  attempt: AbortController;
  stopped: AbortController;
  lastEventId: string | null;
  lastSequence: number | null;
  locale: string | null;
}

type EventWithoutProject<Event> = Event extends unknown ? Omit<Event, 'projectId'> : never;

export class AgentSseManager {
  private readonly source: EventStreamSource;
  private readonly relays = new Map<string, Relay>();

  constructor(source: EventStreamSource) {
    this.source = source;
  }

  readonly ops: OpHandlers<AgentRunStreamOps> = {
    agentSseStart: ({ projectId, afterSequence, locale }, page) => {
      const project = textArg(projectId);
      if (!project) throw new Error('projectId is required');
      const sequence = Number.isFinite(afterSequence) ? Number(afterSequence) : null;
      this.start(project, sequence, textOrNull(locale), page);
      return { running: true };
    },
    agentSseStop: ({ projectId }) => {
      this.stop(textArg(projectId));
      return { running: false };
    },
    agentSseSetLocale: ({ locale }) => {
      const wanted = acceptedLocale(locale);
      for (const relay of this.relays.values()) {
        if (relay.locale === wanted) continue;
        relay.locale = wanted;
        relay.attempt.abort();
      }
      return { running: this.relays.size > 0 };
    },
    agentSseStopAll: () => {
      this.stopAll();
      return { running: false };
    },
  };

  stopAll(): void {
    for (const projectId of [...this.relays.keys()]) this.stop(projectId);
  }

  private start(projectId: string, afterSequence: number | null, locale: string | null, page: PageSender): void {
    const running = this.relays.get(projectId);
    if (running?.page === page) {
      if (afterSequence !== null) running.lastSequence = Math.max(afterSequence, running.lastSequence ?? -1);
      running.locale = locale ?? running.locale;
      return;
    }
    this.stop(projectId);
    const relay: Relay = {
      projectId,
      page,
      attempt: new AbortController(),
      stopped: new AbortController(),
      lastEventId: null,
      lastSequence: afterSequence,
      locale,
    };
    this.relays.set(projectId, relay);
    const unwatch = page.onDestroyed(() => this.stop(projectId));
    relay.stopped.signal.addEventListener('abort', unwatch);
    this.run(relay).catch(console.error);
  }

  /** "closed" is sent here and nowhere else, so that it can't follow the "open" of a successor. */
  private stop(projectId: string): void {
    const relay = this.relays.get(projectId);
    if (!relay) return;
    this.relays.delete(projectId);
    relay.attempt.abort();
    relay.stopped.abort();
    send(relay, { type: 'status', state: 'closed' });
  }

  private async run(relay: Relay): Promise<void> {
    const backoff = new Backoff();
    const isCurrent = () => this.relays.get(relay.projectId) === relay;
    while (isCurrent()) {
      const baseUrl = this.source.getBaseUrl();
      if (baseUrl === null) return this.stop(relay.projectId);
      relay.attempt = new AbortController();
      const reason = await readEventStream(this.source.session, {
        name: 'Agent SSE',
        url: baseUrl + pathOf(relay),
        locale: relay.locale,
        lastEventId: relay.lastEventId,
        signal: relay.attempt.signal,
        onOpen: () => {
          backoff.reset();
          send(relay, { type: 'status', state: 'open' });
        },
        onFrame: (frame) => {
          advance(relay, frame);
          send(relay, { type: 'message', data: frame.data });
        },
        caughtUp: () => relay.page.caughtUp(),
      }).then(() => 'stream ended by server', errorMessage);
      if (!isCurrent()) return;
      send(relay, { type: 'status', state: 'reconnecting', detail: backoff.describe(reason, relay.lastEventId) });
      await backoff.wait(relay.stopped.signal);
    }
  }
}

function send({ page, projectId }: Relay, event: EventWithoutProject<AgentRunStreamEvent>): void {
  page.send(BRIDGE_CHANNELS.agentEvent, { projectId, ...event });
}

function pathOf({ projectId, lastSequence }: Relay): string {
  const path = `/plugins/godot-editor-agent/runs/${encodeURIComponent(projectId)}/events`;
  return lastSequence === null ? path : `${path}?after_sequence=${lastSequence}`;
}

/** An id ends in ":" and the event's sequence; an event without one may carry the sequence in its data. */
function advance(relay: Relay, { id, data }: SseFrame): void {
  if (id) relay.lastEventId = id;
  const sequence = id ? Number(id.slice(id.lastIndexOf(':') + 1) || Number.NaN) : sequenceIn(data);
  if (Number.isFinite(sequence)) relay.lastSequence = sequence;
}

function sequenceIn(data: string): number {
  try {
    const { sequence } = JSON.parse(data) as { sequence?: unknown };
    return typeof sequence === 'number' ? sequence : Number.NaN;
  } catch {
    return Number.NaN;
  }
}
