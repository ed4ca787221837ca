import { useEffect } from 'react';
import { createStore, useStore } from 'zustand';
import { type AppServices, useServices } from '../../../core/services';
import { type BillingAction, type BillingOperation, isRunning, NO_OPERATION } from '../../billing/billingOperation';
import { useRefreshAccount } from '../accountQueries';

const withoutBilling = createStore<BillingOperation>(() => NO_OPERATION);

function perform(billing: AppServices['billing'], action: BillingAction): Promise<unknown> | undefined {
  if (action.kind === 'checkout') return billing?.checkout(action.selection);
  if (action.kind === 'change') return billing?.changePlan(action.planType, action.cycle);
  return billing?.cancelSubscription();
}

/**
 * What billing is doing, wherever it was started, and how it ended. Everything of the account is read again after it; who
 * leaves the page has seen it.
 */
export function useBillingOperation() {
  const { billing } = useServices();
  const refreshAccount = useRefreshAccount();
  const operation = useStore(billing?.operation ?? withoutBilling);
  const running = isRunning(operation);

  useEffect(() => {
    if (!isRunning(operation) && operation !== NO_OPERATION) void refreshAccount();
  }, [operation, refreshAccount]);
  useEffect(() => () => billing?.dismissOutcome(), [billing]);

  return {
    operation,
    running,
    /** The operation tells how it ends. */
    start: (action: BillingAction) => void perform(billing, action)?.catch(() => {}),
    dismiss: () => billing?.dismissOutcome(),
  };
}
