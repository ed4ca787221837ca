// What is sold, in the order in which it is shown. Prices are in KRW with VAT.

export type SubscriptionPlanType = 'FREE' | 'BASIC' | 'PRO' | 'ULTRA';
export type BillingCycle = 'MONTHLY' | 'ANNUAL';

export interface PricingPlan {
  id: number;
  type: SubscriptionPlanType;
  label: string;
  monthly: number;
  annual: number;
  /** A month. */
  credits: number;
}

export const PRICING_PLANS: readonly PricingPlan[] = [
  { id: 1, type: 'FREE', label: 'Free', monthly: 0, annual: 0, credits: 120 },
  { id: 2, type: 'BASIC', label: 'Basic', monthly: 29_900, annual: 322_920, credits: 3_500 },
  { id: 3, type: 'PRO', label: 'Pro', monthly: 79_900, annual: 862_920, credits: 9_500 },
  { id: 4, type: 'ULTRA', label: 'Ultra', monthly: 229_900, annual: 2_482_920, credits: 30_000 },
];

export const PAID_PLANS = PRICING_PLANS.filter((plan) => plan.monthly > 0);

export function findPaidPlan(productId: number): PricingPlan {
  const plan = PAID_PLANS.find(({ id }) => id === productId);
  if (!plan) throw new Error('Invalid product.');
  return plan;
}

interface CreditPack {
  id: number;
  credits: number;
  amount: number;
}

export const CREDIT_PACKS: readonly CreditPack[] = [
  { id: 1, credits: 1_000, amount: 12_100 },
  { id: 2, credits: 5_000, amount: 48_400 },
  { id: 3, credits: 10_000, amount: 91_300 },
  { id: 4, credits: 30_000, amount: 279_400 },
  { id: 5, credits: 50_000, amount: 454_300 },
];

export function findPack(productId: number): CreditPack {
  const pack = CREDIT_PACKS.find(({ id }) => id === productId);
  if (!pack) throw new Error('Invalid product.');
  return pack;
}

/** What a checkout in the browser is for; `productId` is the id of a pack or of a plan. */
export type CheckoutSelection =
  { kind: 'credit'; productId: number } | { kind: 'plan'; productId: number; cycle: BillingCycle } | { kind: 'card' };
