// @vitest-environment node
import { expect, it } from 'vitest';
import { planOffer } from './planOffer';
import { type BillingCycle, PRICING_PLANS } from './priceList';
import type { BillingSubscription } from './subscription';

/**
 * The rows below spread this and override single fields. Its plan type is in lower case while the
 * price list has PRO, so the rows also rely on plan types being compared without regard to case.
 */
const pro: BillingSubscription = {
  planType: 'pro',
  billingCycle: 'MONTHLY',
  status: 'ACTIVE',
  cardNumber: '5310-****',
};
/**
 * Type and cycle must both match for a plan to count as the next one: Ultra by the month is still
 * an open change here.
 */
const toUltra = { ...pro, nextPlanType: 'ULTRA', nextBillingCycle: 'ANNUAL' };

/** The action on a plan, marked with "*" when it is current, "+" when it comes next, and "-" when there is nothing to do. */
function describeOffer(subscription: BillingSubscription, label: string, cycle: BillingCycle): string {
  const plan = PRICING_PLANS.find((one) => one.label === label);
  if (!plan) throw new Error(`No plan ${label}`);
  // The flags are folded into one string, so a row checks all five fields of the offer at once:
  // "change: keep*" is a current plan, not next, open, and reached by a change.
  const { action, isCurrent, isNext, isOpen, byChange } = planOffer(subscription, plan, cycle);
  return `${byChange ? 'change' : 'checkout'}: ${action}${isCurrent ? '*' : ''}${isNext ? '+' : ''}${isOpen ? '' : '-'}`;
}

// A scheduled cancellation makes Free the next plan and turns changes into checkouts, as the card
// no longer counts as active. An expired status outranks the cancellation flag, so Free then loses
// its "+". Statuses, unlike plan types, are compared exactly: "cancel_scheduled" in lower case is
// no cancellation, and Pro stays current.
it.each<[string, BillingSubscription, string, BillingCycle, string]>([
  ['a subscription', pro, 'Pro', 'MONTHLY', 'change: current*-'],
  ['the other cycle', pro, 'Pro', 'ANNUAL', 'change: change'],
  ['another plan', pro, 'Basic', 'MONTHLY', 'change: change'],
  ['no subscription', { planType: 'FREE' }, 'Pro', 'MONTHLY', 'checkout: subscribe'],
  ['no subscription, whatever the cycle', { planType: 'FREE' }, 'Free', 'ANNUAL', 'checkout: current*-'],
  ['a plan without a card', { ...pro, cardNumber: null }, 'Ultra', 'MONTHLY', 'checkout: subscribe'],
  ['a pending change', toUltra, 'Pro', 'MONTHLY', 'change: keep*'],
  ['the plan that comes next', toUltra, 'Ultra', 'ANNUAL', 'change: scheduled+-'],
  ['the plan that comes next in the other cycle', toUltra, 'Ultra', 'MONTHLY', 'change: change'],
  ['a cancellation', { ...pro, isCancelAtPeriodEnd: true }, 'Pro', 'MONTHLY', 'checkout: resubscribe*'],
  ['a cancellation by status', { ...pro, status: 'CANCEL_SCHEDULED' }, 'Free', 'MONTHLY', 'checkout: subscribe+'],
  ['a status in lower case', { ...pro, status: 'cancel_scheduled' }, 'Pro', 'MONTHLY', 'change: current*-'],
  ['an expired plan', { ...pro, status: 'EXPIRED' }, 'Pro', 'MONTHLY', 'checkout: subscribe'],
  [
    'an end that was planned',
    { ...pro, status: 'EXPIRED', isCancelAtPeriodEnd: true },
    'Free',
    'MONTHLY',
    'checkout: subscribe',
  ],
  ['a cancelled plan', { ...pro, status: 'CANCELED' }, 'Pro', 'MONTHLY', 'checkout: subscribe'],
])('offers after %s', (_name, subscription, plan, cycle, offer) => {
  expect(describeOffer(subscription, plan, cycle)).toBe(offer);
});
