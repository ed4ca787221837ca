import { keepPreviousData, useQuery } from '@tanstack/react-query';
import { useId } from 'react';

interface AsyncData<T> {
  data: T | null;
  /** During the first load and every later one. */
  loading: boolean;
  error: Error | null;
}

/** Loads again whenever a dependency changes; the earlier data stays until the new data is there. */
export function useLegacyAsyncData<T>(load: () => Promise<T>, dependencies: readonly unknown[]): AsyncData<T> {
  const id = useId();
  const { data, isPending, isFetching, isError, error } = useQuery({
    queryKey: ['legacy-async-data', id, ...dependencies.map(keyPart)],
    // The cache refuses undefined as a result.
    queryFn: async () => (await load()) ?? null,
    placeholderData: keepPreviousData,
  });
  return { data: data ?? null, loading: isPending || isFetching, error: isError ? toError(error) : null };
}

function toError(thrown: unknown): Error {
  return thrown instanceof Error ? thrown : new Error(String(thrown));
}

const identities = new WeakMap<object, number>();
let identityCount = 0;

/** Query keys are compared as JSON. Services, which have no JSON form, count by their identity. */
function keyPart(value: unknown): unknown {
  if (isPlainData(value)) return value;
  const service = value as object;
  let identity = identities.get(service);
  if (identity === undefined) {
    identityCount += 1;
    identity = identityCount;
    identities.set(service, identity);
  }
  return { identity };
}

function isPlainData(value: unknown): boolean {
  if (typeof value === 'function') return false;
  if (typeof value !== 'object' || value === null) return true;
  if (Array.isArray(value)) return value.every(isPlainData);
  return Object.getPrototypeOf(value) === Object.prototype && Object.values(value).every(isPlainData);
}
