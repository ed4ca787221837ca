import type { QueryClient, QueryKey } from '@tanstack/react-query';
import { isAccessError } from '../../projects/model/useScopedFallbackData';

/**
 * Fetches the data, and falls back to the cache when that fails. An access error clears the cache too: this account may not
 * see the data any more.
 */
export async function fetchQueryWithFallback<T>(
  queries: QueryClient,
  queryKey: QueryKey,
  fetch: (options: { signal: AbortSignal }) => Promise<T>,
  signal?: AbortSignal,
): Promise<{ data: T | undefined; failed: boolean }> {
  signal?.addEventListener('abort', () => void queries.cancelQueries({ queryKey, exact: true }), { once: true });
  try {
    // Comparing thousands of entries with those before would hold up the page.
    const options = { staleTime: 0, retry: false, structuralSharing: false };
    return { data: await queries.fetchQuery({ queryKey, queryFn: fetch, ...options }), failed: false };
  } catch (error) {
    if (isAccessError(error)) {
      queries.removeQueries({ queryKey, exact: true });
      throw error;
    }
    return { data: queries.getQueryData<T>(queryKey), failed: true };
  }
}
