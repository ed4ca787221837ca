import { useQuery } from '@tanstack/react-query';
import { useEffect } from 'react';
import { ApiError } from '../../../core/api/apiError';
import { untilAnswered } from '../../../core/queryClient';
import { useServices } from '../../../core/services';
import { accountKeys, useRefreshAccount } from '../accountQueries';

/**
 * The subscription as it is now: it can change on the web site as well, from which people come back to this window.
 * `asksAgain`: also by itself, until there is an answer.
 */
export function useBillingSubscription({ asksAgain = false } = {}) {
  const { billing } = useServices();
  const refreshAccount = useRefreshAccount();
  useEffect(() => {
    const readAgain = () => void refreshAccount();
    window.addEventListener('focus', readAgain);
    return () => window.removeEventListener('focus', readAgain);
  }, [refreshAccount]);

  return useQuery({
    queryKey: accountKeys.subscription,
    queryFn: () => billing?.getSubscription(),
    enabled: billing !== undefined,
    staleTime: 0,
    refetchInterval: asksAgain && untilAnswered,
    // Signed-out people are told so without a retry.
    retry: (failures, error) => failures === 0 && !(error instanceof ApiError && error.status === 401),
  });
}
