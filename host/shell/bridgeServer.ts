import { randomUUID } from 'node:crypto';
import type { IncomingMessage } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { WebSocket, WebSocketServer } from 'ws';
import { MAX_MESSAGE_BYTES } from './pageWorlds';

interface Invitation {
  origin: string;
  accept(socket: WebSocket): void;
}

/** The loopback sockets that carry the bridge's traffic: DevTools would take ten times as long for large values. */
export class BridgeServer {
  private readonly invitations = new Map<string, Invitation>();
  private server: WebSocketServer | undefined;

  async start(): Promise<void> {
    // Loaded while the browser starts.
    const { WebSocketServer } = await import('ws');
    const server = new WebSocketServer({
      host: '127.0.0.1',
      port: 0,
      maxPayload: MAX_MESSAGE_BYTES,
      perMessageDeflate: false,
      verifyClient: ({ origin, req }: { origin: string; req: IncomingMessage }) =>
        this.invitations.get(req.url ?? '')?.origin === origin,
    });
    await new Promise<void>((resolve, reject) => {
      server.once('listening', resolve);
      server.once('error', reject);
    });
    server.on('error', (error) => console.warn('The bridge lost its listener.', error));
    server.on('connection', (socket, request) => {
      const invitation = this.invitations.get(request.url ?? '');
      this.invitations.delete(request.url ?? '');
      // A closed connection is what its owner hears of an error.
      socket.on('error', () => {});
      if (invitation) invitation.accept(socket);
      else socket.terminate();
    });
    this.server = server;
  }

  /** One address for one connection from one origin. */
  invite(invitation: Invitation): { address: string; revoke(): void } {
    const port = (this.server?.address() as AddressInfo | undefined)?.port;
    const path = `/${randomUUID()}`;
    this.invitations.set(path, invitation);
    return { address: `ws://127.0.0.1:${port}${path}`, revoke: () => void this.invitations.delete(path) };
  }

  close(): void {
    for (const socket of this.server?.clients ?? []) socket.terminate();
    this.server?.close();
  }
}
