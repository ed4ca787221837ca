import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';

const HOST = '127.0.0.1';

export interface LoopbackRequest {
  method: string;
  /** null when the request's target can't be read. */
  url: URL | null;
}

export interface LoopbackReply {
  status: number;
  headers?: Record<string, string>;
  body?: string;
}

/** Listens for the browser of this computer, on a port that the system chooses, until it is stopped. */
export class LoopbackListener {
  private readonly server: Server;
  private answering = 0;
  private stopped = false;

  constructor(answer: (request: LoopbackRequest) => LoopbackReply) {
    this.server = createServer((request, response) => {
      this.answering += 1;
      response.once('close', () => {
        this.answering -= 1;
        this.closeConnections();
      });
      const target = request.url ?? '';
      const url = URL.canParse(target, `http://${HOST}`) ? new URL(target, `http://${HOST}`) : null;
      const { status, headers, body } = answer({ method: request.method ?? '', url });
      response.writeHead(status, headers).end(body);
    });
  }

  /** The port; 0 when the system reported none, or when the listener was stopped before it listened. */
  listen(): Promise<number> {
    return new Promise((resolve, reject) => {
      this.server.on('error', reject);
      this.server.once('close', () => resolve(0));
      this.server.listen(0, HOST, () => {
        if (this.stopped) this.server.close();
        else resolve((this.server.address() as AddressInfo | null)?.port ?? 0);
      });
    });
  }

  /** Accepts nothing more. An answer on its way is finished; then every connection that is still open is closed. */
  stop(): void {
    this.stopped = true;
    this.server.close();
    this.closeConnections();
  }

  private closeConnections(): void {
    if (this.stopped && this.answering === 0) this.server.closeAllConnections();
  }
}
