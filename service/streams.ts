// The three event streams: the progress of every generation of an account, the events of its agents, and the agent runs
// of one project. Events of the last two have ids and are kept, so that a client which comes back with the last one it
// knows gets what it missed.
import type { ServerResponse } from 'node:http';
import { RESPONSE_ALREADY_SENT } from '@hono/node-server/utils/response';
import { type Context, Hono } from 'hono';
import { refuse, type ServiceEnv, signedIn } from './http';
import { type Manner, toJson } from './manner';
import type { ServiceState } from './state';

const KEEP_ALIVE_MS = 15_000;
const MOST_KEPT = 20_000;

/** `run:` is followed by the project's id. */
export type StreamName = 'progress' | 'agent' | `run:${string}`;

export interface StreamEvent {
  /** Text goes out as it is, anything else as JSON. */
  data: unknown;
  /** The agent streams number events that come without an id. */
  id?: string;
  event?: string;
  /** Only to this account's streams; to everybody's when absent. */
  email?: string;
}

export interface OpenStream {
  name: StreamName;
  email: string;
  acceptLanguage: string | null;
  lastEventId: string | null;
}

/** Both numbers of an id like "1700000000000-12" or the last one of "run_7:12"; later events have larger ones. */
function position(name: StreamName, id: string): [number, number] {
  const [first, second] = name === 'agent' ? id.split('-') : ['0', id.slice(id.lastIndexOf(':') + 1)];
  return [Number(first), Number(second)];
}

function isLater(name: StreamName, id: string, than: string): boolean {
  const [first, second] = position(name, id);
  const [knownFirst, knownSecond] = position(name, than);
  return first === knownFirst ? second > knownSecond : first > knownFirst;
}

function frame({ id, event, data }: StreamEvent, manner: Manner): string {
  const text = typeof data === 'string' ? data : toJson(data, manner);
  const lines = text.split('\n').map((line) => `data: ${line}\n`);
  return `${id === undefined ? '' : `id: ${id}\n`}${event === undefined ? '' : `event: ${event}\n`}${lines.join('')}\n`;
}

/** Clients know the service's clock to the second only: nothing of a fresh start counts as missed. */
const longAgo = () => `${Date.now() - 60_000}-0`;

export class EventStreams {
  private readonly connections = new Map<ServerResponse, OpenStream>();
  private readonly kept = new Map<StreamName, StreamEvent[]>();
  private sequence = 0;
  /** The last agent event that is no longer known; who comes back with an older one has missed something. */
  private forgotten = longAgo();
  /** The ids of agent events that clients may resume from. */
  private givenIds = new Set<string>();

  constructor(private readonly manner: Manner) {}

  open(): OpenStream[] {
    return [...this.connections.values()];
  }

  /** For the next event of a stream whose events have ids. */
  newId(name: StreamName): string | undefined {
    if (name === 'progress') return undefined;
    this.sequence += 1;
    if (name !== 'agent') return `run_1:${this.sequence}`;
    const id = `${Date.now()}-${this.sequence}`;
    this.givenIds.add(id);
    return id;
  }

  /** Answers how many streams the event reached. */
  send(name: StreamName, event: StreamEvent): number {
    const sent = { ...event, id: event.id ?? this.newId(name) };
    if (name !== 'progress') {
      const kept = this.kept.get(name) ?? [];
      kept.push(sent);
      this.kept.set(name, kept);
      if (kept.length > MOST_KEPT) {
        const [oldest] = kept.splice(0, 1);
        if (name === 'agent') this.forgotten = oldest!.id!;
      }
    }
    return this.write(name, frame(sent, this.manner), event.email);
  }

  /** Sends bytes as they are, so that a test can cut a frame, or a character, where it likes. */
  write(name: StreamName, bytes: string | Uint8Array, email?: string): number {
    const receivers = this.receivers(name, email);
    for (const response of receivers) response.write(bytes);
    return receivers.length;
  }

  /** Ends the streams in order, or breaks their connections. */
  drop(name?: StreamName, broken = false): void {
    for (const response of this.receivers(name)) {
      if (broken) response.destroy();
      else response.end();
    }
  }

  /** Nobody can resume after what has been sent so far. */
  forget(): void {
    this.forgotten = this.newId('agent')!;
    this.givenIds.clear();
    this.kept.clear();
  }

  reset(): void {
    this.drop();
    this.kept.clear();
    this.givenIds.clear();
    this.forgotten = longAgo();
  }

  connect(c: Context<ServiceEnv>, name: StreamName, lastEventId: string | null): Response {
    const { outgoing } = c.env;
    const stream: OpenStream = {
      name,
      email: c.var.account.email,
      acceptLanguage: c.req.header('accept-language') ?? null,
      lastEventId,
    };
    outgoing.writeHead(200, { 'content-type': 'text/event-stream; charset=utf-8', 'cache-control': 'no-store' });
    outgoing.write(': connected\n\n');
    if (lastEventId !== null && this.cannotResume(name, lastEventId)) {
      const id = this.newId(name)!;
      outgoing.write(frame({ id, data: { type: 'replay_reset', resume_from_event_id: id } }, this.manner));
    } else if (lastEventId !== null) {
      for (const event of this.kept.get(name) ?? []) {
        const meant = event.email === undefined || event.email === stream.email;
        if (meant && isLater(name, event.id!, lastEventId)) outgoing.write(frame(event, this.manner));
      }
    }
    if (outgoing.destroyed) return RESPONSE_ALREADY_SENT; // the client left while its answer was held back
    const keepAlive = setInterval(() => outgoing.write(': keep-alive\n\n'), KEEP_ALIVE_MS);
    this.connections.set(outgoing, stream);
    outgoing.once('close', () => {
      clearInterval(keepAlive);
      this.connections.delete(outgoing);
    });
    return RESPONSE_ALREADY_SENT;
  }

  private cannotResume(name: StreamName, lastEventId: string): boolean {
    if (name !== 'agent' || this.kept.get(name)?.some(({ id }) => id === lastEventId)) return false;
    if (this.manner.resumableFrom === 'known ids') return !this.givenIds.has(lastEventId);
    return isLater(name, this.forgotten, lastEventId);
  }

  private receivers(name?: StreamName, email?: string): ServerResponse[] {
    return [...this.connections]
      .filter(([, stream]) => (!name || stream.name === name) && (!email || stream.email === email))
      .map(([response]) => response);
  }
}

export function streamsApi(state: ServiceState, streams: EventStreams): Hono<ServiceEnv> {
  const api = new Hono<ServiceEnv>();
  const lastEventId = (c: Context) => c.req.header('last-event-id') ?? null;

  api.get('/plugins/sse/stream', signedIn(state), (c) => streams.connect(c, 'progress', null));

  api.get('/agent/events', signedIn(state), (c) => {
    const after = c.req.query('after');
    if (after !== undefined && lastEventId(c) !== null) refuse(400, 'Send either Last-Event-ID or after, not both.');
    return streams.connect(c, 'agent', lastEventId(c) ?? after ?? null);
  });

  api.get('/plugins/godot-editor-agent/runs/:projectId/events', signedIn(state), (c) =>
    streams.connect(c, `run:${c.req.param('projectId')}`, lastEventId(c) ?? c.req.query('after_sequence') ?? null),
  );

  return api;
}
