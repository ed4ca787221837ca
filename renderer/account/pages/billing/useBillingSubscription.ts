import { useQuery } from '@tanstack/react-query';
import { useEffect } from 'react';
import { useProduct } from '../../../core/product';

/** The subscription as it is now: it can change on the web site as well, from which people come back to this window. */
export function useBillingSubscription() {
  const { billing, invalidateAccount, keys } = useProduct();
  useEffect(() => {
    const readAgain = () => void invalidateAccount();
    window.addEventListener('focus', readAgain);
    return () => window.removeEventListener('focus', readAgain);
  }, [invalidateAccount]);

  return useQuery({
    queryKey: keys.subscription,
    queryFn: () => billing?.getSubscription(),
    enabled: billing !== undefined,
    staleTime: 0,
  });
}
