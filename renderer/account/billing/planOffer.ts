// What a subscription means for what can be bought: pure, of the subscription, the plan, the selected cycle and the time.
import { serviceNow } from '../../core/api/serviceClock';
import type { BillingCycle, PricingPlan } from './priceList';
import type { BillingSubscription } from './subscription';

const isSamePlan = (one: string, other: string) => one.toUpperCase() === other.toUpperCase();

export const isFreePlan = (planType: string): boolean => isSamePlan(planType, 'FREE');

/** Whether its renewal could not be paid. */
export const isOverdue = ({ status }: Pick<BillingSubscription, 'status'>): boolean =>
  status?.toUpperCase() === 'PAST_DUE';

const isCancelled = ({ status }: BillingSubscription) => status === 'CANCELED' || status === 'CANCELLED';

/** Whether the last period has ended: a plan that is over can be bought again. */
export function isOver(subscription: BillingSubscription, now = serviceNow()): boolean {
  const runsOn = Date.parse(subscription.currentPeriodEnd ?? '') > now;
  return subscription.status === 'EXPIRED' || (isCancelled(subscription) && !runsOn);
}

/** Whether the plan runs on until the period's end, and no further. */
export function isCancellationScheduled(subscription: BillingSubscription, now = serviceNow()): boolean {
  const { isCancelAtPeriodEnd, status } = subscription;
  const isEnding = isCancelAtPeriodEnd === true || status === 'CANCEL_SCHEDULED' || isCancelled(subscription);
  return isEnding && !isOver(subscription, now);
}

/** Whether another plan only needs the service's word, and no new payment in the browser. */
function hasActivePaidCard(subscription: BillingSubscription, now: number): boolean {
  const { cardNumber, planType } = subscription;
  const runsOn = !isOver(subscription, now) && !isCancellationScheduled(subscription, now);
  return Boolean(cardNumber) && !isFreePlan(planType) && runsOn;
}

const hasPendingChange = ({ planType, billingCycle, nextPlanType, nextBillingCycle }: BillingSubscription) =>
  Boolean(nextPlanType) && (!isSamePlan(nextPlanType ?? '', planType) || nextBillingCycle !== billingCycle);

interface PlanOffer {
  isCurrent: boolean;
  /** The next period brings this plan. */
  isNext: boolean;
  action: 'subscribe' | 'change' | 'current' | 'scheduled' | 'resubscribe' | 'keep';
  /** There is something to do: false for the plan that one has, or gets anyway. */
  isOpen: boolean;
  /** By a change of the plan instead of a checkout. */
  byChange: boolean;
}

/** How a plan stands to the subscription; without one, as for somebody who never subscribed. */
export function planOffer(
  subscription: BillingSubscription | undefined,
  plan: PricingPlan,
  cycle: BillingCycle,
  now = serviceNow(),
): PlanOffer {
  if (!subscription) return { isCurrent: false, isNext: false, action: 'subscribe', isOpen: true, byChange: false };
  const { planType, billingCycle, nextPlanType, nextBillingCycle } = subscription;
  const isFree = plan.monthly === 0;
  const isCurrent =
    isSamePlan(planType, plan.type) && (isFree || (billingCycle === cycle && !isOver(subscription, now)));
  const isScheduled = !isCurrent && isSamePlan(nextPlanType ?? '', plan.type) && nextBillingCycle === cycle;
  const cancelled = isCancellationScheduled(subscription, now);
  const byChange = hasActivePaidCard(subscription, now);
  const offer = { isCurrent, isNext: isScheduled || (isFree && cancelled), byChange };

  if (isCurrent && cancelled) return { ...offer, action: 'resubscribe', isOpen: true };
  if (isCurrent && hasPendingChange(subscription)) return { ...offer, action: 'keep', isOpen: true };
  if (isCurrent) return { ...offer, action: 'current', isOpen: false };
  if (isScheduled) return { ...offer, action: 'scheduled', isOpen: false };
  return { ...offer, action: byChange ? 'change' : 'subscribe', isOpen: true };
}
