import type { WorldMessage } from '../pageWorlds';

type Bytes = Uint8Array<ArrayBuffer>;

/** An empty message, which the host sends back at once. */
const PROBE = new Uint8Array(0);
const PROBE_MS = 400;
/** Within this time an emulated loss of the network has reached the socket. */
const SILENCE_MS = 100;
const LARGE_BYTES = 1_000_000;
/** A document that was about to go and is still there after this time stays. */
const STAY_MS = 3_000;

/** The transport of messages to and from the host: the document's socket, or DevTools as its fallback. */
export class HostRoad {
  private readonly tellHost: (message: WorldMessage) => void;
  private readonly receive: (bytes: Uint8Array) => void;
  /** Requests that the host may not have received, by their ids, oldest first. */
  private readonly unheard = new Map<number, Bytes>();
  private readonly hold = () => {};
  /** Until the host has said how to reach it, requests wait. */
  private road: (bytes: Bytes) => void = this.hold;
  private doubtSocket = () => {};
  private probeSocket = () => {};

  constructor(tellHost: (message: WorldMessage) => void, receive: (bytes: Uint8Array) => void) {
    this.tellHost = tellHost;
    this.receive = receive;
  }

  send(id: number, bytes: Bytes): void {
    this.unheard.set(id, bytes);
    // The event that tells of the loss comes a moment later.
    if (!navigator.onLine) this.doubtSocket();
    this.road(bytes);
  }

  /** The host has received this request, and all that came before. */
  heard(id: number): void {
    for (const earlier of this.unheard.keys()) {
      if (earlier > id) return;
      this.unheard.delete(earlier);
    }
  }

  /**
   * The document is about to go, and its socket with it: once everything sent so far has been received, requests go
   * through DevTools, where none is ever under way.
   */
  async leave(received: Promise<unknown>): Promise<void> {
    this.road = this.hold;
    await received;
    this.go(this.throughDevTools);
    this.tellHost({ kind: 'settled' });
    setTimeout(this.probeSocket, STAY_MS);
  }

  connect(address: string | null): void {
    if (!address) {
      this.goThroughDevTools();
      return;
    }
    const socket = new WebSocket(address);
    let doubted = false;
    socket.binaryType = 'arraybuffer';
    // A large message would hold up the page while the socket copies it; a blob is read beside it, and in its turn.
    const goThroughSocket = () =>
      this.go((bytes) => socket.send(bytes.length > LARGE_BYTES ? new Blob([bytes]) : bytes));
    socket.onopen = () => {
      doubted = false;
      if (navigator.onLine) goThroughSocket();
      else this.doubtSocket();
    };
    socket.onclose = () => this.goThroughDevTools();
    socket.onmessage = ({ data }: MessageEvent<ArrayBuffer>) => {
      if (data.byteLength > 0) this.receive(new Uint8Array(data));
      else goThroughSocket();
    };
    this.probeSocket = () => {
      if (socket.readyState === WebSocket.OPEN) socket.send(PROBE);
    };
    // Losing the network leaves this socket alone, but where tools only emulate the loss it falls silent.
    this.doubtSocket = () => {
      if (doubted || socket.readyState > WebSocket.OPEN) return;
      doubted = true;
      this.road = this.hold;
      setTimeout(this.probeSocket, SILENCE_MS);
      setTimeout(() => {
        if (this.road === this.hold) this.goThroughDevTools();
      }, SILENCE_MS + PROBE_MS);
    };
    addEventListener('offline', this.doubtSocket);
    addEventListener('online', () => {
      doubted = false;
    });
  }

  /** The host says which request it has heard last; the later ones may be lost. */
  resume(lastId: number): void {
    this.heard(lastId);
    this.go(this.throughDevTools);
  }

  private readonly throughDevTools = (bytes: Bytes) => this.tellHost({ kind: 'data', base64: toBase64(bytes) });

  private goThroughDevTools(): void {
    this.road = this.hold;
    this.tellHost({ kind: 'noSocket' });
  }

  /**
   * Resends what the other transport may have lost. The host drops duplicates, and takes no request after a later one.
   */
  private go(road: (bytes: Bytes) => void): void {
    this.road = road;
    for (const bytes of this.unheard.values()) road(bytes);
  }
}

function toBase64(bytes: Uint8Array): string {
  let text = '';
  for (let at = 0; at < bytes.length; at += 0x8000) text += String.fromCharCode(...bytes.subarray(at, at + 0x8000));
  return btoa(text);
}
