import type { WorldMessage } from '../pageWorlds';

type Bytes = Uint8Array<ArrayBuffer>;

/** An empty message, which the host sends back at once. */
const PROBE = new Uint8Array(0);
const PROBE_MS = 400;
/** Within this time an emulated loss of the network has reached the socket. */
const SILENCE_MS = 100;

/** Carries messages to and from the host: through the document's socket, or through DevTools where that can't be. */
export class HostRoad {
  readonly #tellHost: (message: WorldMessage) => void;
  readonly #receive: (bytes: Uint8Array) => void;
  readonly #waiting: Bytes[] = [];
  readonly #hold = (bytes: Bytes) => void this.#waiting.push(bytes);
  /** Until the host has said how to reach it, messages wait. */
  #send: (bytes: Bytes) => void = this.#hold;
  #doubtSocket = () => {};

  constructor(tellHost: (message: WorldMessage) => void, receive: (bytes: Uint8Array) => void) {
    this.#tellHost = tellHost;
    this.#receive = receive;
  }

  send(bytes: Bytes): void {
    // The event that tells of the loss comes a moment later.
    if (!navigator.onLine) this.#doubtSocket();
    this.#send(bytes);
  }

  connect(address: string | null): void {
    if (!address) {
      this.#goThroughDevTools();
      return;
    }
    const socket = new WebSocket(address);
    let doubted = false;
    socket.binaryType = 'arraybuffer';
    const goThroughSocket = () => this.#go((bytes) => socket.send(bytes));
    socket.onopen = () => {
      doubted = false;
      if (navigator.onLine) goThroughSocket();
      else this.#doubtSocket();
    };
    socket.onclose = () => this.#goThroughDevTools();
    socket.onmessage = ({ data }: MessageEvent<ArrayBuffer>) => {
      if (data.byteLength > 0) this.#receive(new Uint8Array(data));
      else goThroughSocket();
    };
    // Losing the network leaves this socket alone, but where tools only emulate the loss it falls silent.
    this.#doubtSocket = () => {
      if (doubted || socket.readyState > WebSocket.OPEN) return;
      doubted = true;
      this.#send = this.#hold;
      setTimeout(() => {
        if (socket.readyState === WebSocket.OPEN) socket.send(PROBE);
      }, SILENCE_MS);
      setTimeout(() => {
        if (this.#send === this.#hold) this.#goThroughDevTools();
      }, SILENCE_MS + PROBE_MS);
    };
    addEventListener('offline', this.#doubtSocket);
    addEventListener('online', () => {
      doubted = false;
    });
  }

  #goThroughDevTools(): void {
    this.#tellHost({ kind: 'noSocket' });
    this.#go((bytes) => this.#tellHost({ kind: 'data', base64: toBase64(bytes) }));
  }

  #go(road: (bytes: Bytes) => void): void {
    this.#send = road;
    for (const bytes of this.#waiting.splice(0)) road(bytes);
  }
}

function toBase64(bytes: Uint8Array): string {
  let text = '';
  for (let at = 0; at < bytes.length; at += 0x8000) text += String.fromCharCode(...bytes.subarray(at, at + 0x8000));
  return btoa(text);
}
