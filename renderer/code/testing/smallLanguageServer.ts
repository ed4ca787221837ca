// A language server in the test's own process, behind a loopback socket as the host opens one.
import { once } from 'node:events';
import type { AddressInfo } from 'node:net';
import { WebSocket, WebSocketServer } from 'ws';

interface Message {
  id?: number;
  method?: string;
  params?: unknown;
}

type Answer = (params: never) => unknown;

export class SmallLanguageServer {
  /** What it was told or asked, in order. */
  readonly received: [method: string, params: unknown][] = [];
  /** By method. Without one for a request it stays silent. */
  readonly answers: Record<string, Answer> = {};
  private readonly listener = new WebSocketServer({ host: '127.0.0.1', port: 0 });
  private client?: WebSocket;

  static async start(capabilities: object = {}): Promise<SmallLanguageServer> {
    // jsdom's own WebSocket can't dispatch its events beside those of Node.js.
    Object.assign(globalThis, { WebSocket });
    const server = new SmallLanguageServer();
    server.answers.initialize = () => ({ capabilities });
    await once(server.listener, 'listening');
    return server;
  }

  private constructor() {
    this.listener.on('connection', (client) => {
      this.client = client;
      client.on('message', async (frame) => {
        const { id, method = '', params }: Message = JSON.parse(String(frame));
        this.received.push([method, params]);
        const answer = this.answers[method];
        if (id === undefined || !answer) return;
        try {
          this.send({ id, result: (await answer(params as never)) ?? null });
        } catch (error) {
          this.send({ id, error: { code: -32603, message: String(error) } });
        }
      });
    });
  }

  get url(): string {
    return `ws://127.0.0.1:${(this.listener.address() as AddressInfo).port}`;
  }

  notify(method: string, params: object): void {
    this.send({ method, params });
  }

  /** As when it crashes. */
  drop(): void {
    this.client?.terminate();
  }

  close(): void {
    this.drop();
    this.listener.close();
  }

  private send(message: object): void {
    this.client?.send(JSON.stringify({ jsonrpc: '2.0', ...message }));
  }
}
