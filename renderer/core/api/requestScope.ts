import type { RequestOptions } from './apiClient';

const LONGEST_TIMEOUT_MS = 600_000;

/** One request's life: what aborts it, and its id. */
export interface RequestScope {
  signal: AbortSignal;
  requestId: string;
  /** Clears the timer. */
  dispose(): void;
}

export function createRequestScope(options: RequestOptions, defaultTimeoutMs: number): RequestScope {
  const timeoutMs = options.timeoutMs ?? defaultTimeoutMs;
  if (!Number.isFinite(timeoutMs) || timeoutMs <= 0 || timeoutMs > LONGEST_TIMEOUT_MS) {
    throw new Error('Invalid request timeout');
  }
  const timeout = new AbortController();
  const timer = setTimeout(() => timeout.abort(new DOMException('Request timed out', 'TimeoutError')), timeoutMs);
  return {
    signal: AbortSignal.any([timeout.signal, ...(options.signal ? [options.signal] : [])]),
    requestId: options.requestId ?? crypto.randomUUID(),
    dispose: () => clearTimeout(timer),
  };
}
