import type { WebSocket } from 'ws';

/** Above this much the page counts as behind, below the half of it as having caught up. */
const MUCH_BYTES = 8 * 2 ** 20;
/** What a message costs besides its bytes. */
const OVERHEAD_BYTES = 500;

interface Unread {
  size: number;
  /** Kept until the page has it. */
  answer: Uint8Array | null;
}

/** The host's end of a document's socket, which knows what the page has not read yet. */
export class PageSocket {
  private readonly socket: WebSocket;
  private readonly unread: Unread[] = [];
  private unreadBytes = 0;
  /** How many messages the page will have read when it answers the ping under way; 0 when there is none. */
  private asked = 0;
  private readonly waiting = new Set<() => void>();

  constructor(socket: WebSocket) {
    this.socket = socket;
    // The browser answers pings in the order of the messages, and reads none while the page can't take them.
    socket.on('pong', () => this.confirm());
    socket.on('close', () => this.release());
  }

  /** An answer is kept until the page has it. */
  send(bytes: Uint8Array, isAnswer: boolean): void {
    this.socket.send(bytes);
    const size = bytes.length + OVERHEAD_BYTES;
    this.unread.push({ size, answer: isAnswer ? bytes : null });
    this.unreadBytes += size;
    this.ask();
  }

  /** Settles at once unless the page is far behind. */
  caughtUp(): Promise<void> {
    if (this.unreadBytes < MUCH_BYTES || this.socket.readyState !== this.socket.OPEN) return Promise.resolve();
    return new Promise((resolve) => this.waiting.add(resolve));
  }

  /** Answers that may be lost now that the page no longer trusts this socket. */
  takeUnreadAnswers(): Uint8Array[] {
    const answers = this.unread.flatMap(({ answer }) => answer ?? []);
    for (const message of this.unread) message.answer = null;
    return answers;
  }

  close(): void {
    this.socket.terminate();
  }

  private ask(): void {
    if (this.asked > 0 || this.unread.length === 0 || this.socket.readyState !== this.socket.OPEN) return;
    this.asked = this.unread.length;
    this.socket.ping();
  }

  private confirm(): void {
    for (const { size } of this.unread.splice(0, this.asked)) this.unreadBytes -= size;
    this.asked = 0;
    if (this.unreadBytes < MUCH_BYTES / 2) this.release();
    this.ask();
  }

  private release(): void {
    for (const resolve of this.waiting) resolve();
    this.waiting.clear();
  }
}
