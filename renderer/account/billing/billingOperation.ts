import type { BillingCycle, CheckoutSelection, SubscriptionPlanType } from './priceList';

/** What a person can ask for on the billing pages. */
export type BillingAction =
  | { kind: 'checkout'; selection: CheckoutSelection }
  | { kind: 'change'; planType: SubscriptionPlanType; cycle: BillingCycle }
  | { kind: 'cancel' };

/** The browser is waited for or, once `authorized`, has answered. Until the payment is being confirmed it can be stopped. */
type Authorization =
  | {
      phase: 'authorizing';
      action: BillingAction;
      /** What was opened in the browser; null before that. */
      page: string | null;
    }
  | { phase: 'authorized'; action: BillingAction };

/** The last action, and how far it is. */
export type BillingOperation =
  | { phase: 'idle' }
  | Authorization
  | { phase: 'confirming' | 'done' | 'cancelled'; action: BillingAction }
  | { phase: 'failed'; action: BillingAction; error: unknown };

export const NO_OPERATION: BillingOperation = { phase: 'idle' };

export const isStoppable = (operation: BillingOperation): operation is Authorization =>
  operation.phase === 'authorizing' || operation.phase === 'authorized';

export const isRunning = (operation: BillingOperation): boolean =>
  isStoppable(operation) || operation.phase === 'confirming';
