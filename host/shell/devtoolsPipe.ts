import type { Readable, Writable } from 'node:stream';

/** Commands to and events from the browser itself, or one of its pages. */
export interface DevToolsClient {
  send<Result = unknown>(method: string, params?: object): Promise<Result>;
  /** For commands whose failure means no more than that the page has gone meanwhile. */
  tell(method: string, params?: object): void;
  on<Params = unknown>(event: string, listener: (params: Params) => void): void;
}

interface Message {
  id?: number;
  sessionId?: string;
  method?: string;
  params?: unknown;
  result?: unknown;
  error?: { message: string };
}

interface Waiting {
  sessionId: string | undefined;
  resolve(result: unknown): void;
  reject(error: Error): void;
}

/** DevTools over the two pipes of the browser process: JSON texts, each ended by a NUL. No port is open. */
export class DevToolsPipe {
  readonly browser: DevToolsClient = this.client(undefined);
  private readonly input: Writable;
  private readonly waiting = new Map<number, Waiting>();
  private readonly listeners = new Map<string, Array<(params: unknown) => void>>();
  private lastId = 0;
  private parts: Buffer[] = [];
  private ended = false;

  constructor(input: Writable, output: Readable) {
    this.input = input;
    // A broken pipe means that the browser has ended, which the end of the output tells as well.
    input.on('error', () => {});
    output.on('error', () => {});
    output.on('data', (chunk: Buffer) => this.read(chunk));
    output.on('close', () => {
      this.ended = true;
      this.drop(() => true, 'The browser has ended.');
    });
  }

  session(sessionId: string): DevToolsClient {
    return this.client(sessionId);
  }

  private client(sessionId: string | undefined): DevToolsClient {
    const send = <Result>(method: string, params: object = {}) =>
      new Promise<Result>((resolve, reject) => {
        if (this.ended) return reject(new Error('The browser has ended.'));
        const id = ++this.lastId;
        this.waiting.set(id, { sessionId, resolve: (result) => resolve(result as Result), reject });
        this.input.write(`${JSON.stringify({ id, method, params, sessionId })}\0`);
      });
    return {
      send,
      tell: (method, params) => void send(method, params).catch(() => {}),
      on: (event, listener) => {
        const key = `${event}@${sessionId ?? ''}`;
        const listeners = this.listeners.get(key) ?? [];
        listeners.push(listener as (params: unknown) => void);
        this.listeners.set(key, listeners);
      },
    };
  }

  private read(chunk: Buffer): void {
    let start = 0;
    for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, start)) {
      this.parts.push(chunk.subarray(start, end));
      const text = Buffer.concat(this.parts).toString();
      this.parts = [];
      start = end + 1;
      this.receive(JSON.parse(text) as Message);
    }
    if (start < chunk.length) this.parts.push(chunk.subarray(start));
  }

  private receive({ id, sessionId, method, params, result, error }: Message): void {
    if (id !== undefined) {
      const waiting = this.waiting.get(id);
      this.waiting.delete(id);
      if (error) waiting?.reject(new Error(error.message));
      else waiting?.resolve(result);
      return;
    }
    for (const listener of this.listeners.get(`${method}@${sessionId ?? ''}`) ?? []) listener(params);
    if (method === 'Target.detachedFromTarget') {
      const gone = (params as { sessionId: string }).sessionId;
      this.drop((waiting) => waiting.sessionId === gone, 'The page has been closed.');
      for (const key of this.listeners.keys()) if (key.endsWith(`@${gone}`)) this.listeners.delete(key);
    }
  }

  /** Rejects the commands of a page that has gone: the browser answers none of them. */
  private drop(concerns: (waiting: Waiting) => boolean, reason: string): void {
    for (const [id, waiting] of this.waiting) {
      if (!concerns(waiting)) continue;
      this.waiting.delete(id);
      waiting.reject(new Error(reason));
    }
  }
}
