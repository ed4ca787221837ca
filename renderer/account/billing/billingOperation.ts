import type { BillingCycle, CheckoutSelection, SubscriptionPlanType } from './priceList';

/** What a person can ask for on the billing pages. */
export type BillingAction =
  | { kind: 'checkout'; selection: CheckoutSelection }
  | { kind: 'change'; planType: SubscriptionPlanType; cycle: BillingCycle }
  | { kind: 'cancel' };

/** The last action, and how far it is. Only the wait for the browser can be stopped. */
export type BillingOperation =
  | { phase: 'idle' }
  | { phase: 'authorizing' | 'confirming' | 'done' | 'cancelled'; action: BillingAction }
  | { phase: 'failed'; action: BillingAction; error: unknown };

export const NO_OPERATION: BillingOperation = { phase: 'idle' };

export const isRunning = ({ phase }: BillingOperation): boolean => phase === 'authorizing' || phase === 'confirming';
