import { useQueryClient } from '@tanstack/react-query';
import { useCallback } from 'react';
import { queryKeys } from '../../core/queryClient';

/** All begin with the key of the account, so that everything of it can be read again at once. */
export const accountKeys = {
  subscription: [...queryKeys.account, 'billingSubscription'],
  overview: [...queryKeys.account, 'subscription'],
  payments: (startDate: string, endDate: string) => [...queryKeys.account, 'paymentOrders', startDate, endDate],
};

/** Reads everything of the account again. */
export function useRefreshAccount(): () => Promise<void> {
  const queries = useQueryClient();
  return useCallback(() => queries.invalidateQueries({ queryKey: queryKeys.account }), [queries]);
}
