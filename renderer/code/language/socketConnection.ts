/*
 * Adapts a WebSocket to the reader and writer that `vscode-jsonrpc` builds a connection from. Both
 * share the socket: frames are parsed for the connection's callback, messages are serialised and
 * sent, and ending the writer closes the socket, which the reader then reports.
 */
import {
  AbstractMessageReader,
  AbstractMessageWriter,
  createMessageConnection,
  type DataCallback,
  Disposable,
  type Message,
  type MessageConnection,
} from 'vscode-jsonrpc/browser';

/** JSON-RPC over a WebSocket: one message in each text frame, without headers. */
export function socketConnection(socket: WebSocket): MessageConnection {
  return createMessageConnection(new SocketReader(socket), new SocketWriter(socket));
}

class SocketReader extends AbstractMessageReader {
  private readonly socket: WebSocket;

  constructor(socket: WebSocket) {
    super();
    this.socket = socket;
    socket.addEventListener('close', () => this.fireClose());
  }

  listen(callback: DataCallback): Disposable {
    const read = ({ data }: MessageEvent) => {
      // A frame that isn't JSON, or a callback that throws, is reported as an error, and the
      // listener stays for later frames.
      try {
        callback(JSON.parse(String(data)));
      } catch (error) {
        this.fireError(error);
      }
    };
    this.socket.addEventListener('message', read);
    return Disposable.create(() => this.socket.removeEventListener('message', read));
  }
}

class SocketWriter extends AbstractMessageWriter {
  private readonly socket: WebSocket;

  constructor(socket: WebSocket) {
    super();
    this.socket = socket;
  }

  async write(message: Message): Promise<void> {
    this.socket.send(JSON.stringify(message));
  }

  end(): void {
    this.socket.close();
  }
}
