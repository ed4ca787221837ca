// What subscriptions and credits cost, in KRW with VAT.
import type { Subscription } from './records';

type PlanType = Subscription['planType'];

/**
 * A year costs twelve months less a tenth: for BASIC, 29,900 × 12 = 358,800, and 90% of that is
 * 322,920. Keep both columns in step when a price changes.
 */
export const plans: { id: number; type: PlanType; label: string; monthly: number; annual: number; credits: number }[] =
  [
    { id: 1, type: 'FREE', label: 'Free', monthly: 0, annual: 0, credits: 120 },
    { id: 2, type: 'BASIC', label: 'Basic', monthly: 29_900, annual: 322_920, credits: 3_500 },
    { id: 3, type: 'PRO', label: 'Pro', monthly: 79_900, annual: 862_920, credits: 9_500 },
    { id: 4, type: 'ULTRA', label: 'Ultra', monthly: 229_900, annual: 2_482_920, credits: 30_000 },
  ];

/**
 * A credit costs 12.1 KRW in the smallest pack and about 9.09 in the largest.
 */
export const creditPacks = [
  { id: 1, credits: 1_000, amount: 12_100 },
  { id: 2, credits: 5_000, amount: 48_400 },
  { id: 3, credits: 10_000, amount: 91_300 },
  { id: 4, credits: 30_000, amount: 279_400 },
  { id: 5, credits: 50_000, amount: 454_300 },
];
