import type { ThumbnailAnswer, ThumbnailRequest } from './thumbnailMessages';

export const startThumbnailWorker = () =>
  new Worker(new URL('./thumbnail.worker.ts', import.meta.url), { type: 'module' });

/** Wide enough for the largest card on a sharp screen. */
const SIZE = 640;
const AT_ONCE = 4;
const KEPT = 500;

interface Wanted {
  source: string;
  tell(address: string): void;
}

/** Small copies of pictures, by the pictures' addresses. */
class Thumbnails {
  /** A cache. The copy that was used last stands last. */
  private readonly made = new Map<string, string>();
  private readonly running = new Map<number, string>();
  private wanted: Wanted[] = [];
  private worker: Worker | null = null;
  private requests = 0;
  private awaited: (() => void)[] = [];

  /** Starts the worker ahead, so that the first copies don't wait for it. */
  start(): void {
    this.worker ??= this.startWorker();
  }

  find(source: string): string | undefined {
    const address = this.made.get(source);
    if (address !== undefined) {
      this.made.delete(source);
      this.made.set(source, address);
    }
    return address;
  }

  /** Tells the copy's address once it is there; a picture that can't be copied stands for itself. Gives the way to stop. */
  want(source: string, tell: (address: string) => void): () => void {
    const wanted = { source, tell };
    this.wanted.push(wanted);
    this.next();
    return () => {
      this.wanted = this.wanted.filter((other) => other !== wanted);
    };
  }

  /** Once no picture is wanted any more. */
  settled(): Promise<void> {
    if (this.wanted.length === 0) return Promise.resolve();
    return new Promise((resolve) => void this.awaited.push(resolve));
  }

  /** What was asked for last is in sight now. */
  private next(): void {
    const running = new Set(this.running.values());
    const next = this.wanted.findLast(({ source }) => !running.has(source));
    if (!next || this.running.size >= AT_ONCE) return;
    this.requests += 1;
    this.running.set(this.requests, next.source);
    const request: ThumbnailRequest = { id: this.requests, source: next.source, size: SIZE };
    this.start();
    this.worker?.postMessage(request);
    this.next();
  }

  private startWorker(): Worker {
    const worker = startThumbnailWorker();
    worker.addEventListener('message', ({ data }: MessageEvent<ThumbnailAnswer>) => this.receive(data));
    return worker;
  }

  private receive({ id, picture }: ThumbnailAnswer): void {
    const source = this.running.get(id);
    this.running.delete(id);
    if (source !== undefined) {
      const address = picture ? URL.createObjectURL(picture) : source;
      this.made.set(source, address);
      this.forgetOldest();
      const waiting = this.wanted.filter((wanted) => wanted.source === source);
      this.wanted = this.wanted.filter((wanted) => wanted.source !== source);
      for (const { tell } of waiting) tell(address);
    }
    if (this.wanted.length === 0) for (const resolve of this.awaited.splice(0)) resolve();
    this.next();
  }

  private forgetOldest(): void {
    const [oldest] = this.made;
    if (!oldest || this.made.size <= KEPT) return;
    const [source, address] = oldest;
    this.made.delete(source);
    if (address !== source) URL.revokeObjectURL(address);
  }
}

export const thumbnails = new Thumbnails();
