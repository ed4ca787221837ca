import { useEffect } from 'react';
import { createStore, useStore } from 'zustand';
import { type ProductPlatform, useProduct } from '../../../core/product';
import { type BillingAction, type BillingOperation, isRunning, NO_OPERATION } from '../../billing/billingOperation';

const withoutBilling = createStore<BillingOperation>(() => NO_OPERATION);

function perform({ billing }: ProductPlatform, action: BillingAction): Promise<unknown> | undefined {
  if (action.kind === 'checkout') return billing?.checkout(action.selection);
  if (action.kind === 'change') return billing?.changePlan(action.planType, action.cycle);
  return billing?.cancelSubscription();
}

/**
 * What billing is doing, wherever it was started, and how it ended. Everything of the account is read again after it; who
 * leaves the page has seen it.
 */
export function useBillingOperation() {
  const product = useProduct();
  const { billing, invalidateAccount } = product;
  const operation = useStore(billing?.operation ?? withoutBilling);
  const running = isRunning(operation);

  useEffect(() => {
    if (!isRunning(operation) && operation !== NO_OPERATION) void invalidateAccount();
  }, [operation, invalidateAccount]);
  useEffect(() => () => billing?.dismissOutcome(), [billing]);

  return {
    operation,
    running,
    /** The operation tells how it ends. */
    start: (action: BillingAction) => void perform(product, action)?.catch(() => {}),
    dismiss: () => billing?.dismissOutcome(),
  };
}
