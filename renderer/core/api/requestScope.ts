import type { RequestOptions } from './apiClient';

const LONGEST_TIMEOUT_MS = 600_000;

/** One request's life: what aborts it, and its id. */
export interface RequestScope {
  signal: AbortSignal;
  requestId: string;
  /** Releases the timer and the caller's signal. */
  dispose(): void;
}

export function createRequestScope(options: RequestOptions, defaultTimeoutMs: number): RequestScope {
  const timeoutMs = options.timeoutMs ?? defaultTimeoutMs;
  if (!Number.isFinite(timeoutMs) || timeoutMs <= 0 || timeoutMs > LONGEST_TIMEOUT_MS) {
    throw new Error('Invalid request timeout');
  }
  const controller = new AbortController();
  const caller = options.signal;
  const followCaller = () => controller.abort(caller?.reason);
  if (caller?.aborted) followCaller();
  else caller?.addEventListener('abort', followCaller, { once: true });
  const timer = setTimeout(() => controller.abort(new DOMException('Request timed out', 'TimeoutError')), timeoutMs);
  return {
    signal: controller.signal,
    requestId: options.requestId ?? crypto.randomUUID(),
    dispose() {
      clearTimeout(timer);
      caller?.removeEventListener('abort', followCaller);
    },
  };
}
