import type { BillingCycle, CheckoutSelection, SubscriptionPlanType } from './priceList';

/** What a person can ask for on the billing pages. */
export type BillingAction =
  | { kind: 'checkout'; selection: CheckoutSelection }
  | { kind: 'change'; planType: SubscriptionPlanType; cycle: BillingCycle }
  | { kind: 'cancel' };

/** The last action, and how far it is. */
export type BillingOperation =
  | { phase: 'idle' }
  /** The browser is waited for. Until the payment is being confirmed it can be stopped. */
  | { phase: 'authorizing'; action: BillingAction }
  | { phase: 'confirming' | 'done' | 'cancelled'; action: BillingAction }
  /** `isUnpaid`: it failed before a payment was sent. */
  | { phase: 'failed'; action: BillingAction; error: unknown; isUnpaid: boolean };

export const NO_OPERATION: BillingOperation = { phase: 'idle' };

export const isRunning = ({ phase }: BillingOperation): boolean => phase === 'authorizing' || phase === 'confirming';
