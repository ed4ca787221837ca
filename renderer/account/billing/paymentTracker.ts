import type { ApiNetworkDiagnostic } from '../../../shared/bridge';
import type { ApiClient } from '../../core/api/apiClient';
import { ApiError } from '../../core/api/apiError';
import { readCreditPayments, readSubscription } from './billingReads';
import type { PaymentJournal, SentPayment } from './paymentJournal';
import { planOffer } from './planOffer';
import { findPack, findPaidPlan } from './priceList';

/** The service may take minutes to confirm a payment. Whoever gives up earlier pays again for what they then have twice. */
export const LONGEST_CONFIRMATION_MS = 600_000;
const LOOK_AGAIN_MS = 5_000;
/** How far this computer's clock may be ahead of the service's. */
const CLOCK_SLACK_MS = 300_000;

const pause = () => new Promise<void>((resolve) => setTimeout(resolve, LOOK_AGAIN_MS));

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

/** What the service's records say of a payment; `unclear` when they don't tell whether it is among them. */
type Trace = 'arrived' | 'missing' | 'unclear';

/** Sees to it that nobody is left in doubt about a payment that was sent, and tempted to pay once more. */
export class PaymentTracker {
  constructor(
    private readonly api: ApiClient,
    private readonly journal: PaymentJournal,
  ) {}

  /** The payments that the service lists for credits, by which a new one is known; null when it doesn't say. */
  async listEarlier(sentAt: number, signal: AbortSignal): Promise<number[] | null> {
    // A purchase doesn't fail, nor wait, for its history.
    return readCreditPayments(this.api, sentAt, { signal, timeoutMs: 10_000 }).then(
      (payments) => payments.flatMap(({ id }) => id ?? []),
      () => null,
    );
  }

  /** Has a payment confirmed. False when its account went meanwhile: the journal keeps it until the account is back. */
  async confirm(payment: SentPayment, send: () => Promise<unknown>, signal: AbortSignal): Promise<boolean> {
    await this.journal.add(payment);
    const answered = new AbortController();
    try {
      if (!signal.aborted) {
        const seen = this.waitUntilSeen(payment, AbortSignal.any([signal, answered.signal]));
        if (!(await Promise.race([send().then(() => true), seen]))) return false;
      }
    } catch (error) {
      const outcome = outcomeOf(error, signal.aborted);
      if (outcome !== 'refused') return this.settle(payment, signal, outcome === 'finished');
      await this.journal.remove(payment.accountId);
      throw error;
    } finally {
      answered.abort();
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
    let { sentAt } = payment;
    while (!signal.aborted) {
      // One from the future was sent before the clock was set back: perhaps just now.
      sentAt = Math.min(sentAt, Date.now());
      const isLast = Date.now() - sentAt >= LONGEST_CONFIRMATION_MS;
      const trace = await this.look(payment).catch(() => null);
      if (signal.aborted) break;
      if (trace === 'arrived' || isLast || (isFinished && trace)) return this.end(payment, trace);
      await pause();
    }
    return false;
  }

  private async end({ accountId }: SentPayment, trace: Trace | null): Promise<true> {
    // Where nothing could be read, the next start looks once more.
    if (trace) await this.journal.remove(accountId);
    if (trace === 'arrived') return true;
    throw new Error(
      trace === 'missing'
        ? 'The service has no record of this payment.'
        : 'It is not known whether this payment went through.',
    );
  }

  /** For a reply that is late: one that was cut off while the computer slept never comes. False once the signal ends it. */
  private async waitUntilSeen(payment: SentPayment, signal: AbortSignal): Promise<boolean> {
    // Told by its time alone it may be an earlier one: then only the reply counts.
    const isTold = payment.selection.kind === 'plan' || payment.earlierPayments !== null;
    while (!signal.aborted) {
      await pause();
      const trace = isTold && !signal.aborted && (await this.look(payment).catch(() => null));
      if (trace === 'arrived' && !signal.aborted) return true;
    }
    return false;
  }

  private async look({ selection, earlierPayments, sentAt }: SentPayment): Promise<Trace> {
    if (selection.kind === 'plan') {
      const subscription = await readSubscription(this.api);
      const { isOpen } = planOffer(subscription, findPaidPlan(selection.productId), selection.cycle);
      return isOpen ? 'missing' : 'arrived';
    }
    const { amount } = findPack(selection.productId);
    const payments = await readCreditPayments(this.api, sentAt);
    // Where the earlier payments aren't known, only the time tells the new one.
    const fresh = payments.filter(({ id, createdAt }) =>
      earlierPayments ? id === null || !earlierPayments.includes(id) : Date.parse(createdAt) > sentAt - CLOCK_SLACK_MS,
    );
    const readable = fresh.filter((payment) => payment.id !== null && payment.amount !== null);
    if (readable.some((payment) => payment.amount === amount)) return 'arrived';
    return earlierPayments && readable.length === fresh.length ? 'missing' : 'unclear';
  }
}
