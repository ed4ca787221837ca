import { useQuery, useQueryClient } from '@tanstack/react-query';
import { useCallback } from 'react';
import { ApiError } from '../../core/api/apiError';
import { queryKeys } from '../../core/queryClient';
import { useServices } from '../../core/services';

/** All begin with the key of the account, so that everything of it can be read again at once. */
export const accountKeys = {
  subscription: [...queryKeys.account, 'billingSubscription'],
  overview: [...queryKeys.account, 'subscription'],
  payments: (startDate: string, endDate: string) => [...queryKeys.account, 'paymentOrders', startDate, endDate],
};

/** The one balance that all screens show, whoever has read it last. What is known stays when it can't be read again. */
export function useCreditBalance(enabled = true) {
  const { credits } = useServices();
  return useQuery({
    queryKey: queryKeys.creditBalance,
    queryFn: () => credits.getBalance(),
    enabled,
    // Work that has just ended may have used some.
    staleTime: 0,
  });
}

/** The same for the plan; null for who has none. */
export function useSubscriptionOverview(enabled = true) {
  const { auth } = useServices();
  return useQuery({
    queryKey: accountKeys.overview,
    queryFn: () => auth.getSubscriptionOverview(),
    enabled,
    // It contains parts of the balance, which are stale as soon.
    staleTime: 0,
  });
}

/** What can be bought and changed depends on it. */
export function useBillingSubscription() {
  const { billing } = useServices();
  return useQuery({
    queryKey: accountKeys.subscription,
    queryFn: () => billing?.getSubscription(),
    enabled: billing !== undefined,
    staleTime: 0,
    // Signed-out people are told so without a retry.
    retry: (failures, error) => failures === 0 && !(error instanceof ApiError && error.status === 401),
  });
}

/** Reads everything of the account again. */
export function useRefreshAccount(): () => Promise<void> {
  const queries = useQueryClient();
  return useCallback(() => queries.invalidateQueries({ queryKey: queryKeys.account }), [queries]);
}
