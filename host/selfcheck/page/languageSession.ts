/*
 * Holds one short conversation with a language server over a WebSocket: connect, initialize, open
 * a document, wait for its diagnostics, ask for completions, close. `LanguageClient` matches
 * answers to requests by id and collects what the server sends unasked; `languageSession` drives
 * it in the order that the protocol demands. Every wait has a limit, and the failures of requests
 * and diagnostics quote the server's last log messages.
 */
import type { LanguageSessionOptions, LanguageSessionResult } from '../pageTools';

const CONNECTION_MS = 10_000;
/**
 * Applies to each request and to the diagnostics separately. With the connection, the waits add up
 * to at most 10 + 3 × 45 = 145 seconds, within the 240 that `CheckedPage` allows this tool.
 */
const ANSWER_MS = 45_000;
const LOOK_AGAIN_MS = 200;

/**
 * Covers all kinds of messages: a request has `id` and `method`, a notification only `method`, an
 * answer only `id`.
 */
interface Message {
  id?: number | string;
  method?: string;
  params?: { message?: string; uri?: string; diagnostics?: unknown[]; items?: unknown[] };
  result?: unknown;
  error?: unknown;
}

interface Waiting {
  resolve(result: unknown): void;
  reject(error: Error): void;
  timer: number;
}

interface InitializeResult {
  capabilities?: { completionProvider?: unknown };
}

/** A client of one language server, with no more of the protocol than a check needs. */
class LanguageClient {
  private readonly socket: WebSocket;
  /**
   * Requests without an answer so far, by the id under which they were sent.
   */
  private readonly waiting = new Map<number | string, Waiting>();
  private readonly log: string[] = [];
  /**
   * Grows with each publication and is never cleared, so diagnostics that arrive before anyone
   * waits for them still count.
   */
  readonly diagnostics: NonNullable<Message['params']>[] = [];
  private lastId = 0;

  constructor(socket: WebSocket) {
    this.socket = socket;
    socket.onmessage = async ({ data }: MessageEvent<string | Blob>) =>
      this.receive(JSON.parse(typeof data === 'string' ? data : await data.text()) as Message);
  }

  /**
   * The entry is stored before the message goes out, so an answer always finds it. The timeout's
   * message is put together when it fires and so contains the log up to that moment.
   */
  request(method: string, params: unknown): Promise<unknown> {
    const id = ++this.lastId;
    return new Promise((resolve, reject) => {
      const fail = () => reject(new Error(`LSP timeout: ${method} ${this.lastWords(' | ')}`));
      this.waiting.set(id, { resolve, reject, timer: window.setTimeout(fail, ANSWER_MS) });
      this.send({ id, method, params });
    });
  }

  notify(method: string, params: unknown): void {
    this.send({ method, params });
  }

  lastWords(separator: string): string {
    return this.log.slice(-3).join(separator);
  }

  /**
   * Requests still open are neither resolved nor rejected after this; only their timers stop.
   */
  close(): void {
    for (const { timer } of this.waiting.values()) clearTimeout(timer);
    this.socket.close();
  }

  private send(message: object): void {
    this.socket.send(JSON.stringify({ jsonrpc: '2.0', ...message }));
  }

  private receive({ id, method, params, result, error }: Message): void {
    if (method === 'window/logMessage') this.log.push(params?.message ?? '');
    if (method === 'textDocument/publishDiagnostics' && params) this.diagnostics.push(params);
    if (id === undefined) return;
    // An id together with a method is a question from the server, which may wait for the reply. A
    // configuration request gets one empty object per item, so two items give `[{}, {}]`; anything
    // else gets null.
    if (method !== undefined) {
      const answer = method === 'workspace/configuration' ? (params?.items ?? []).map(() => ({})) : null;
      this.send({ id, result: answer });
      return;
    }
    const waiting = this.waiting.get(id);
    // No request of this client is waiting under that id.
    if (!waiting) return;
    this.waiting.delete(id);
    clearTimeout(waiting.timer);
    if (error) waiting.reject(new Error(JSON.stringify(error)));
    else waiting.resolve(result);
  }
}

function connect(url: string): Promise<WebSocket> {
  return new Promise((resolve, reject) => {
    const socket = new WebSocket(url);
    // Closes the socket too, so that a connection that opens too late isn't left behind.
    const fail = (reason: string) => {
      clearTimeout(timer);
      socket.close();
      reject(new Error(reason));
    };
    const timer = setTimeout(() => fail('LSP socket connection timeout'), CONNECTION_MS);
    socket.onerror = () => fail('LSP socket failed');
    socket.onopen = () => {
      clearTimeout(timer);
      resolve(socket);
    };
  });
}

/** Servers encode URIs differently. */
const plainUri = (uri: string) => decodeURIComponent(uri).toLowerCase();

async function awaitDiagnostics(client: LanguageClient, fileUri: string): Promise<void> {
  // An empty list doesn't count: servers also publish one to say that a file has no problems.
  const concernsFile = ({ uri = '', diagnostics = [] }: (typeof client.diagnostics)[number]) =>
    plainUri(uri) === plainUri(fileUri) && diagnostics.length > 0;
  for (const end = Date.now() + ANSWER_MS; !client.diagnostics.some(concernsFile); ) {
    if (Date.now() > end) {
      const heard = JSON.stringify(client.diagnostics).slice(-2_000);
      throw new Error(`No diagnostics for invalid source: ${heard} ${client.lastWords(' ')}`);
    }
    // Gives control back to the browser, without which no message could come in.
    await new Promise((resolve) => setTimeout(resolve, LOOK_AGAIN_MS));
  }
}

/**
 * `text` has to contain an error, because the session waits for diagnostics before it asks for
 * completions. The first step that fails ends the session with an exception.
 */
export async function languageSession(options: LanguageSessionOptions): Promise<LanguageSessionResult> {
  const { websocketUrl, serverId, rootUri, fileUri, text, position } = options;
  const client = new LanguageClient(await connect(websocketUrl));
  try {
    const { capabilities } = (await client.request('initialize', {
      processId: null,
      rootUri,
      capabilities: {
        textDocument: { publishDiagnostics: {}, completion: { completionItem: { snippetSupport: true } } },
      },
      workspaceFolders: [{ uri: rootUri, name: 'Smoke' }],
    })) as InitializeResult;
    if (!capabilities?.completionProvider) throw new Error('Completion capability missing');
    // The protocol allows this only after the answer to `initialize`, and documents may be opened
    // only after this.
    client.notify('initialized', {});
    client.notify('textDocument/didOpen', {
      textDocument: { uri: fileUri, languageId: serverId, version: 1, text },
    });
    await awaitDiagnostics(client, fileUri);
    const textDocument = { uri: fileUri };
    const reply = (await client.request('textDocument/completion', { textDocument, position })) as
      | unknown[]
      | { items?: unknown[] }
      | null;
    // The protocol permits a plain list, an object with `items`, or null; null counts as no
    // suggestions.
    const items = Array.isArray(reply) ? reply : (reply?.items ?? []);
    if (items.length === 0) throw new Error('No completion suggestions');
    client.notify('textDocument/didClose', { textDocument });
    return { initialized: true, diagnostics: true, completionItems: items.length };
  } finally {
    // Runs after failures as well, so no timer or socket outlives the session.
    client.close();
  }
}
