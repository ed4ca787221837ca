import { useMemo, useState } from 'react';

/** Whether the server refuses the data to this account, or has none. */
export function isAccessError(error: unknown): boolean {
  const status = typeof error === 'object' && error !== null && 'status' in error ? error.status : null;
  return status === 401 || status === 403 || status === 404;
}

/** Why there is no answer, also while it is asked for again: a notice that comes and goes would move all that is below it. */
export function useLastFailure(query: { error: Error | null; isPending: boolean }, scope: string): Error | null {
  const [last, setLast] = useState({ scope, error: query.error });
  const error = query.isPending && last.scope === scope ? last.error : query.error;
  if (last.scope !== scope || last.error !== error) setLast({ scope, error });
  return error;
}

interface ScopedData<T> {
  data: T | undefined;
  error: unknown;
  /** What the data belongs to, such as an account or a project. Nothing is carried over into another scope. */
  scope: string;
  /** The data without what depends on the language. Must be the same function each time. */
  fallback: (data: T) => T;
}

/** Bridges the time in which data loads again in another language: until it is there, its last form stands in. */
export function useScopedFallbackData<T>({ data, error, scope, fallback }: ScopedData<T>): T | undefined {
  const isRefused = isAccessError(error);
  const current = isRefused ? undefined : data;
  const [kept, setKept] = useState({ scope, data: current });
  const isOutdated = kept.scope !== scope || ((isRefused || current !== undefined) && kept.data !== current);
  if (isOutdated) setKept({ scope, data: current });
  const standIn = useMemo(() => (kept.data === undefined ? undefined : fallback(kept.data)), [kept.data, fallback]);
  return current ?? (isRefused || isOutdated ? undefined : standIn);
}
