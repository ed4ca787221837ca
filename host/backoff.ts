const BACKOFF_INITIAL_MS = 1_000;
const BACKOFF_MAX_MS = 30_000;

/** Exponential backoff between attempts: 1, 2, 4, ... 30 seconds, and 1 again after a connection that opened. */
export class Backoff {
  private delayMs = BACKOFF_INITIAL_MS;

  reset(): void {
    this.delayMs = BACKOFF_INITIAL_MS;
  }

  /** An abort ends the wait at once, without a failure. */
  wait(signal: AbortSignal): Promise<void> {
    const delayMs = this.delayMs;
    this.delayMs = Math.min(2 * delayMs, BACKOFF_MAX_MS);
    return new Promise((resolve) => {
      const end = () => {
        clearTimeout(timer);
        signal.removeEventListener('abort', end);
        resolve();
      };
      const timer = setTimeout(end, delayMs);
      signal.addEventListener('abort', end);
      if (signal.aborted) end();
    });
  }

  /** Tells why a stream broke off and how it goes on. */
  describe(reason: string, resumeFrom: string | null): string {
    return `${reason} — retry in ${this.delayMs / 1000}s (resume ${resumeFrom || 'start'})`;
  }
}
