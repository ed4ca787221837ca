import { useQuery } from '@tanstack/react-query';
import { useProduct } from '../../../core/product';

export function useBillingSubscription() {
  const { billing, keys } = useProduct();
  return useQuery({
    queryKey: keys.subscription,
    queryFn: () => billing?.getSubscription(),
    enabled: billing !== undefined,
  });
}
