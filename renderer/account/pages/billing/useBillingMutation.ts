import { useMutation } from '@tanstack/react-query';
import { useState } from 'react';
import { type ProductPlatform, useProduct } from '../../../core/product';
import { failureText } from '../../../ui';
import type { BillingCycle, CheckoutSelection, SubscriptionPlanType } from '../../billing/priceList';

/** What a person asked for; `label` is the title of the question whether to go on. */
export type BillingAction = { label: string } & (
  | { kind: 'checkout'; selection: CheckoutSelection }
  | { kind: 'change'; planType: SubscriptionPlanType; cycle: BillingCycle }
  | { kind: 'cancel' }
);

/** Whether it was done; false when the person gave up in the browser. */
async function runBillingAction({ billing, t }: ProductPlatform, action: BillingAction): Promise<boolean> {
  if (!billing) throw new Error(t('billing.unavailable'));
  if (action.kind === 'checkout') return billing.checkout(action.selection);
  if (action.kind === 'change') await billing.changePlan(action.planType, action.cycle);
  else await billing.cancelSubscription();
  return true;
}

/** Runs billing work, says how it ended and has everything of the account read again. */
export function useBillingMutation() {
  const product = useProduct();
  const { t } = product;
  const [message, setMessage] = useState<string | null>(null);
  const mutation = useMutation({
    retry: false,
    mutationFn: (action: BillingAction) => runBillingAction(product, action),
    // A checkout takes minutes: whoever is signed in when it ends may be somebody else.
    onMutate: () => product,
    onSuccess: (done) => setMessage(done ? t('billing.completed') : t('billing.cancelled')),
    onError: (error) => setMessage(`${t('billing.failed')} ${failureText(error)}`),
    onSettled: (_done, error, _action, started = product) => {
      if (!started.isCurrentSession()) return;
      if (error) started.auth.invalidateBillingCache?.();
      void started.invalidateAccount();
    },
  });
  return { mutation, message, clearMessage: () => setMessage(null) };
}
