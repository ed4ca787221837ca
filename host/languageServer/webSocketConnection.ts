import {
  AbstractMessageReader,
  AbstractMessageWriter,
  createMessageConnection,
  type DataCallback,
  Disposable,
  type Message,
  type MessageConnection,
} from 'vscode-jsonrpc/node';
import type { WebSocket } from 'ws';

/** For a client that reads nothing, the host would buffer everything that the server sends. */
const MAX_UNREAD_BYTES = 2 ** 27;

/** JSON-RPC over a WebSocket: one message in each text frame, without headers. */
export function webSocketConnection(socket: WebSocket): MessageConnection {
  const connection = createMessageConnection(new SocketReader(socket), new SocketWriter(socket));
  // Whoever still waits for an answer of this client gets an error.
  socket.on('close', () => connection.dispose());
  return connection;
}

class SocketReader extends AbstractMessageReader {
  private readonly socket: WebSocket;

  constructor(socket: WebSocket) {
    super();
    this.socket = socket;
  }

  listen(callback: DataCallback): Disposable {
    const read = (frame: unknown) => {
      try {
        callback(JSON.parse(String(frame)));
      } catch (error) {
        this.fireError(error);
      }
    };
    this.socket.on('message', read);
    return Disposable.create(() => this.socket.off('message', read));
  }
}

class SocketWriter extends AbstractMessageWriter {
  private readonly socket: WebSocket;

  constructor(socket: WebSocket) {
    super();
    this.socket = socket;
  }

  /** What comes too late for a client that has left is dropped. */
  async write(message: Message): Promise<void> {
    if (this.socket.bufferedAmount > MAX_UNREAD_BYTES) this.socket.terminate();
    this.socket.send(JSON.stringify(message));
  }

  end(): void {
    this.socket.close();
  }
}
