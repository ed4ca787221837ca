import type { BillingCycle, CheckoutSelection, SubscriptionPlanType } from './priceList';

/** What a person can ask for on the billing pages. */
export type BillingAction =
  | { kind: 'checkout'; selection: CheckoutSelection }
  | { kind: 'change'; planType: SubscriptionPlanType; cycle: BillingCycle }
  | { kind: 'cancel' };

/**
 * The last action, and how far it is. While it is `authorizing` the browser is waited for, and once it is `authorized` the
 * person has done their part; either can still be stopped. What is being confirmed can't.
 */
export type BillingOperation =
  | { phase: 'idle' }
  | { phase: 'authorizing' | 'authorized' | 'confirming' | 'done' | 'cancelled'; action: BillingAction }
  | { phase: 'failed'; action: BillingAction; error: unknown };

export const NO_OPERATION: BillingOperation = { phase: 'idle' };

export const isStoppable = ({ phase }: BillingOperation): boolean => phase === 'authorizing' || phase === 'authorized';

export const isRunning = (operation: BillingOperation): boolean =>
  isStoppable(operation) || operation.phase === 'confirming';
