// What the service's records say of a payment whose reply was lost. No record alone can be trusted: a payment may be
// listed while it is still open or was declined, or be listed late; credits are bought and spent elsewhere too.
import type { ListedPayments } from './paymentOrders';
import { planOffer } from './planOffer';
import { type BillingCycle, CREDIT_PACKS, findPack, findPaidPlan } from './priceList';
import type { BillingSubscription } from './subscription';

/** `unclear` while the records don't agree. */
export type PaymentTrace = 'arrived' | 'missing' | 'unclear';

/** The payments for credits, or for a subscription, that weren't listed before; null when that isn't known. */
function newPayments(kind: 'credit' | 'plan', earlier: readonly number[] | null, { items }: ListedPayments) {
  return (
    earlier &&
    items.filter(
      ({ id, paymentPurpose }) =>
        (id === null || !earlier.includes(id)) &&
        (paymentPurpose === null || (paymentPurpose === 'SUBSCRIPTION') === (kind === 'plan')),
    )
  );
}

interface CreditRecords {
  earlierPayments: readonly number[] | null;
  listed: ListedPayments;
  earlierCredits: number | null;
  /** The purchased credits now. */
  credits: number;
}

export function traceOfCredits(productId: number, records: CreditRecords): PaymentTrace {
  if (records.earlierCredits === null) return 'unclear';
  const pack = findPack(productId);
  const gained = records.credits - records.earlierCredits;
  const payments = newPayments('credit', records.earlierPayments, records.listed);
  if (!payments) return gained >= pack.credits ? 'arrived' : 'unclear';

  const isListed = payments.some(({ amount }) => amount === pack.amount);
  if (isListed) {
    // Another purchase at the same time: which of them was declined?
    const listedCredits = payments.map(({ amount }) => CREDIT_PACKS.find((sold) => sold.amount === amount)?.credits);
    return gained >= listedCredits.reduce<number>((sum, credits) => sum + (credits ?? Number.NaN), 0)
      ? 'arrived'
      : 'unclear';
  }
  const isWholeList = !records.listed.hasNext && payments.every(({ id, amount }) => id !== null && amount !== null);
  return isWholeList && gained <= 0 ? 'missing' : 'unclear';
}

interface PlanRecords {
  earlierPayments: readonly number[] | null;
  listed: ListedPayments;
  subscription: BillingSubscription;
}

export function traceOfPlan(productId: number, cycle: BillingCycle, records: PlanRecords): PaymentTrace {
  const { subscription, listed, earlierPayments } = records;
  const offer = planOffer(subscription, findPaidPlan(productId), cycle);
  if (!offer.isOpen && subscription.status !== 'PAST_DUE') return 'arrived';
  // The plan is there, and somebody has planned another one since.
  const isThere = offer.action === 'keep';
  const payments = newPayments('plan', earlierPayments, listed);
  return !isThere && payments?.length === 0 && !listed.hasNext ? 'missing' : 'unclear';
}
