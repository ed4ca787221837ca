// What a subscription means for what can be bought: pure, of the subscription, the plan and the selected cycle.
import type { BillingCycle, PricingPlan } from './priceList';
import type { BillingSubscription } from './subscription';

const isSamePlan = (one: string, other: string) => one.toUpperCase() === other.toUpperCase();

export const isFreePlan = (planType: string): boolean => isSamePlan(planType, 'FREE');

/** A plan that is over can be bought again. */
const isOver = ({ status }: BillingSubscription) => ['EXPIRED', 'CANCELED', 'CANCELLED'].includes(status ?? '');

/** Whether the plan runs on until the period's end, and no further. */
export const isCancellationScheduled = (subscription: BillingSubscription): boolean =>
  !isOver(subscription) && (subscription.isCancelAtPeriodEnd === true || subscription.status === 'CANCEL_SCHEDULED');

/** Whether another plan only needs the service's word, and no new payment in the browser. */
function hasActivePaidCard(subscription: BillingSubscription): boolean {
  const runsOn = !isOver(subscription) && !isCancellationScheduled(subscription);
  return Boolean(subscription.cardNumber) && !isFreePlan(subscription.planType) && runsOn;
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
): PlanOffer {
  if (!subscription) return { isCurrent: false, isNext: false, action: 'subscribe', isOpen: true, byChange: false };
  const { planType, billingCycle, nextPlanType, nextBillingCycle } = subscription;
  const isFree = plan.monthly === 0;
  const isCurrent = isSamePlan(planType, plan.type) && (isFree || (billingCycle === cycle && !isOver(subscription)));
  const isScheduled = !isCurrent && isSamePlan(nextPlanType ?? '', plan.type) && nextBillingCycle === cycle;
  const cancelled = isCancellationScheduled(subscription);
  const byChange = hasActivePaidCard(subscription);
  const offer = { isCurrent, isNext: isScheduled || (isFree && cancelled), byChange };

  if (isCurrent && cancelled) return { ...offer, action: 'resubscribe', isOpen: true };
  if (isCurrent && hasPendingChange(subscription)) return { ...offer, action: 'keep', isOpen: true };
  if (isCurrent) return { ...offer, action: 'current', isOpen: false };
  if (isScheduled) return { ...offer, action: 'scheduled', isOpen: false };
  return { ...offer, action: byChange ? 'change' : 'subscribe', isOpen: true };
}
