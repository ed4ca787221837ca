/** Exponential backoff between attempts: 1, 2, 4, ... 30 seconds, unless the caller has its own first and longest pause. */
export class Backoff {
  private readonly firstMs: number;
  private readonly longestMs: number;
  private nextMs: number;

  constructor({ firstMs = 1000, longestMs = 30_000 } = {}) {
    this.firstMs = firstMs;
    this.longestMs = longestMs;
    this.nextMs = firstMs;
  }

  /** After a success, such as a connection that opened. */
  reset(): void {
    this.nextMs = this.firstMs;
  }

  /** The next pause, in milliseconds, for a caller that waits in its own way. */
  next(): number {
    const pause = this.nextMs;
    this.nextMs = Math.min(2 * pause, this.longestMs);
    return pause;
  }

  /** An abort ends the wait at once, without a failure. */
  wait(signal?: AbortSignal): Promise<void> {
    const pause = this.next();
    return new Promise((resolve) => {
      const end = () => {
        clearTimeout(timer);
        signal?.removeEventListener('abort', end);
        resolve();
      };
      const timer = setTimeout(end, pause);
      signal?.addEventListener('abort', end);
      if (signal?.aborted) end();
    });
  }

  /** Tells why a stream broke off and how it goes on. */
  describe(reason: string, resumeFrom: string | null): string {
    return `${reason} — retry in ${this.nextMs / 1000}s (resume ${resumeFrom || 'start'})`;
  }
}
