import type { ApiNetworkDiagnostic } from '../../../shared/bridge';
import type { ApiClient, RequestOptions } from '../../core/api/apiClient';
import { ApiError } from '../../core/api/apiError';
import { historyDateRange } from '../credits/creditHistory';
import { readPaymentOrders, readSubscription } from './billingReads';
import type { PaymentJournal, SentPayment } from './paymentJournal';
import { planOffer } from './planOffer';
import { findPack, findPaidPlan } from './priceList';

/** The service may take minutes to confirm a payment. Whoever gives up earlier pays again for what they then have twice. */
export const LONGEST_CONFIRMATION_MS = 600_000;
const LOOK_AGAIN_MS = 5_000;
/** How far this computer's clock may be ahead of the service's. */
const CLOCK_SLACK_MS = 300_000;

/** Failures before anything was sent. */
const NEVER_SENT: readonly unknown[] = [
  'ERR_CONNECTION_REFUSED',
  'ERR_NAME_NOT_RESOLVED',
  'ERR_ADDRESS_UNREACHABLE',
  'ERR_INTERNET_DISCONNECTED',
];

/** What a failed confirmation says: the service refused it, is done with it somehow, or may still carry it out. */
function outcomeOf(failure: unknown, accountIsGone: boolean): 'refused' | 'finished' | 'unknown' {
  if (!(failure instanceof ApiError)) return 'unknown';
  const { status, body } = failure;
  if (status === 0) {
    return NEVER_SENT.includes((body as ApiNetworkDiagnostic | null)?.networkCode) ? 'refused' : 'unknown';
  }
  if (status === 500) return 'finished';
  // The API client answers so in place of a reply to an account that has gone.
  if (status === 409 && accountIsGone) return 'unknown';
  // A gateway that has lost patience doesn't stop the service behind it.
  return status > 500 || status === 408 ? 'unknown' : 'refused';
}

/** Sees to it that nobody is left in doubt about a payment that was sent, and tempted to pay once more. */
export class PaymentTracker {
  constructor(
    private readonly api: ApiClient,
    private readonly journal: PaymentJournal,
  ) {}

  /** The payments that the service lists for credits, by which a new one is known; null when it doesn't say. */
  async listEarlier(signal: AbortSignal): Promise<number[] | null> {
    // A purchase doesn't fail, nor wait, for its history.
    return this.listPayments({ signal, timeoutMs: 10_000 }).then(
      (payments) => payments.map(({ id }) => id),
      () => null,
    );
  }

  /** Has a payment confirmed. False when its account went meanwhile: the journal keeps it until the account is back. */
  async confirm(payment: SentPayment, send: () => Promise<unknown>, signal: AbortSignal): Promise<boolean> {
    await this.journal.add(payment);
    try {
      if (!signal.aborted) await send();
    } catch (error) {
      const outcome = outcomeOf(error, signal.aborted);
      if (outcome !== 'refused') return this.settle(payment, signal, outcome === 'finished');
      await this.journal.remove(payment.accountId);
      throw error;
    }
    await this.journal.remove(payment.accountId);
    return !signal.aborted;
  }

  /** The payment that was being confirmed when the application ended, or when its account signed out. */
  findUnsettled(accountId: string): Promise<SentPayment | undefined> {
    return this.journal.find(accountId);
  }

  /** Looks whether a payment has arrived, until it has or can't any more. */
  async settle(payment: SentPayment, signal: AbortSignal, isFinished = false): Promise<boolean> {
    while (!signal.aborted) {
      const age = Date.now() - payment.sentAt;
      // A negative age is that of a clock which was set.
      const isLast = isFinished || age < 0 || age >= LONGEST_CONFIRMATION_MS;
      const hasArrived = await this.hasArrived(payment).catch(() => null);
      if (signal.aborted) break;
      if (hasArrived || (hasArrived === false && isLast)) {
        await this.journal.remove(payment.accountId);
        if (hasArrived) return true;
        throw new Error('The service has no record of this payment.');
      }
      await new Promise((resolve) => setTimeout(resolve, LOOK_AGAIN_MS));
    }
    return false;
  }

  private async hasArrived({ selection, earlierPayments, sentAt }: SentPayment): Promise<boolean> {
    if (selection.kind === 'plan') {
      const subscription = await readSubscription(this.api);
      return !planOffer(subscription, findPaidPlan(selection.productId), selection.cycle).isOpen;
    }
    const { amount } = findPack(selection.productId);
    const payments = await this.listPayments();
    // Where the earlier payments aren't known, the time tells the new one.
    const isNew = ({ id, createdAt }: (typeof payments)[number]) =>
      earlierPayments ? !earlierPayments.includes(id) : Date.parse(createdAt) > sentAt - CLOCK_SLACK_MS;
    return payments.some((payment) => payment.amount === amount && isNew(payment));
  }

  private async listPayments(options?: RequestOptions) {
    const { startDate, endDate } = historyDateRange(1, new Date());
    const { items } = await readPaymentOrders(this.api, startDate, endDate, null, options);
    return items.filter(({ paymentPurpose }) => paymentPurpose !== 'SUBSCRIPTION');
  }
}
