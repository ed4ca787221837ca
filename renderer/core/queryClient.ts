import { onlineManager, QueryClient, type QueryKey } from '@tanstack/react-query';
import { ApiError } from './api/apiError';

export function createQueryClient(): QueryClient {
  // The library only hears of changes, and assumes that the page starts online: after an offline start it would miss
  // the moment when the connection is back.
  onlineManager.setOnline(navigator.onLine);
  return new QueryClient({
    defaultOptions: {
      queries: {
        staleTime: 15_000,
        gcTime: 300_000,
        retry: 1,
        refetchOnWindowFocus: false,
        // Local projects are read through queries too: they must work offline. This mode turns off the refetch on
        // reconnect, which the server's data needs.
        networkMode: 'always',
        refetchOnReconnect: true,
      },
      mutations: { retry: false, networkMode: 'always' },
    },
  });
}

const ASK_AGAIN_MS = 10_000;

/** A `refetchInterval` for what people can't work without: it is there soon after the service is. */
export function untilAnswered({ state }: { state: { error: Error | null } }): number | false {
  const { error } = state;
  const isRefused = error instanceof ApiError && error.status >= 400 && error.status < 500;
  return error !== null && !isRefused && ASK_AGAIN_MS;
}

/** The query keys that several rooms share. Invalidation is by prefix: `['account']` reaches the credit usage too. */
export const queryKeys = {
  workChannels: { all: ['work-channels'] },
  plan: {
    all: ['plan'],
    documents: (projectId: string, pluginType: string, planningWorkChannelId?: string | number | null) => [
      'plan',
      'documents',
      projectId,
      pluginType,
      planningWorkChannelId ?? null,
    ],
    history: (projectId: string, pluginType: string, planningWorkChannelId?: string | number | null) => [
      'plan',
      'history',
      projectId,
      pluginType,
      planningWorkChannelId ?? null,
    ],
    categoryHistory: (projectId: string) => ['plan', 'category-history', projectId],
  },
  account: ['account'],
  creditBalance: ['account', 'balance'],
  creditUsage: {
    all: ['account', 'credit-usage'],
    period: (accountId: string | null, months: number) => ['account', 'credit-usage', accountId, months],
  },
} as const;

/** Reads the queries under the keys again, whatever they are doing now. */
export async function refreshQueries(queries: QueryClient, keys: readonly QueryKey[]): Promise<void> {
  await Promise.all(
    keys.map(async (queryKey) => {
      await queries.cancelQueries({ queryKey });
      await queries.invalidateQueries({ queryKey });
    }),
  );
}
