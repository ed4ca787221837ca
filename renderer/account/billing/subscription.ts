// A member's subscription, as the account pages and as the billing pages read it.
import { z } from 'zod';

const textOrNull = z.string().nullable().default(null);
const numberOrNull = z.number().nullable().default(null);

/** What is missing in the reply is null. */
export const SubscriptionOverview = z.object({
  planType: z.string(),
  status: textOrNull,
  currentPeriodEnd: textOrNull,
  monthlyCredit: numberOrNull,
  subscriptionBalance: numberOrNull,
  permanentBalance: numberOrNull,
});
export type SubscriptionOverview = z.infer<typeof SubscriptionOverview>;

export const BillingSubscription = z.object({
  /** FREE, BASIC, PRO or ULTRA. */
  planType: z.string(),
  billingCycle: z.string().nullish(),
  /** ACTIVE, CANCEL_SCHEDULED, CANCELED, EXPIRED or PAST_DUE. */
  status: z.string().nullish(),
  /** Masked. */
  cardNumber: z.string().nullish(),
  cardCompany: z.string().nullish(),
  isCancelAtPeriodEnd: z.boolean().nullish(),
  /** The change that the next period brings. */
  nextPlanType: z.string().nullish(),
  nextBillingCycle: z.string().nullish(),
  currentPeriodEnd: z.string().nullish(),
});
export type BillingSubscription = z.infer<typeof BillingSubscription>;
