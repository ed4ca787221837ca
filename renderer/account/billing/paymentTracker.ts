import type { ApiClient } from '../../core/api/apiClient';
import { ApiError } from '../../core/api/apiError';
import { mayHaveArrived } from '../../core/api/requestOutcome';
import { serviceNow } from '../../core/api/serviceClock';
import { readCreditBalance } from '../credits/httpCreditService';
import { readPaymentsAround, readSubscription } from './billingReads';
import { UnconfirmedPayment, UnnotedPayment } from './paymentFailures';
import type { PaymentJournal, SentPayment } from './paymentJournal';
import { type PaymentTrace, traceOfCredits, traceOfPlan } from './paymentTrace';

/** The service may take minutes to confirm a payment. Whoever gives up earlier pays again for what they then have twice. */
export const LONGEST_CONFIRMATION_MS = 600_000;
/** By then the service's records show what it has done. */
const LATE_RECORDS_MS = 60_000;
const LONGEST_SEARCH_MS = LONGEST_CONFIRMATION_MS + LATE_RECORDS_MS;
const LOOK_AGAIN_MS = 5_000;
/** A purchase doesn't fail, nor wait long, for the records that are only read to find it again. */
const EARLIER_RECORDS_LIMIT_MS = 10_000;

const pause = () => new Promise<void>((resolve) => setTimeout(resolve, LOOK_AGAIN_MS));

/**
 * Prevents duplicate payments: finds out how each payment that was sent has ended. While a reply can come, only the
 * reply counts. Once it can't, the service's records are asked.
 */
export class PaymentTracker {
  constructor(
    private readonly api: ApiClient,
    private readonly journal: PaymentJournal,
  ) {}

  /**
   * Before the browser opens, so that nobody authorizes a payment in vain: fails where it could not be noted. Answers an
   * earlier payment of the account whose outcome isn't known yet.
   */
  async prepare(accountId: string): Promise<SentPayment | undefined> {
    try {
      const unsettled = await this.journal.find(accountId);
      if (!unsettled) await this.journal.check();
      return unsettled;
    } catch (error) {
      throw new UnnotedPayment(error);
    }
  }

  /** Before the browser opens: a payment may be listed as soon as its page is open. Null when the service doesn't say. */
  async listEarlierPayments(signal: AbortSignal): Promise<number[] | null> {
    return readPaymentsAround(this.api, serviceNow(), { signal, timeoutMs: EARLIER_RECORDS_LIMIT_MS }).then(
      ({ items, hasNext }) => (hasNext ? null : items.flatMap(({ id }) => id ?? [])),
      () => null,
    );
  }

  /** Right before the payment is sent. Null when the service doesn't say. */
  async readEarlierCredits(signal: AbortSignal): Promise<number | null> {
    return readCreditBalance(this.api, { signal, timeoutMs: EARLIER_RECORDS_LIMIT_MS }).then(
      ({ permanentBalance }) => permanentBalance,
      () => null,
    );
  }

  /** Has a payment confirmed. False when its account went meanwhile: the journal keeps it until the account is back. */
  async confirm(payment: SentPayment, send: () => Promise<unknown>, signal: AbortSignal): Promise<boolean> {
    await this.journal.add(payment).catch((error: unknown) => {
      throw new UnnotedPayment(error);
    });
    try {
      if (!signal.aborted) await send();
    } catch (error) {
      if (mayHaveArrived(error)) return this.settle(payment, signal);
      // The money may have gone before the service gave up, and its records soon tell.
      if (error instanceof ApiError && error.status >= 500) return this.settle(payment, signal, LATE_RECORDS_MS);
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

  /** For one whose outcome stays unknown, once people have been told. */
  forget({ accountId }: SentPayment): Promise<void> {
    return this.journal.remove(accountId);
  }

  /** Looks whether a payment has arrived, until it has or can't any more. */
  async settle(
    payment: SentPayment,
    signal: AbortSignal,
    limitMs = payment.sentAt + LONGEST_SEARCH_MS - serviceNow(),
  ): Promise<boolean> {
    // One from the future was sent before a clock was set back: perhaps just now.
    const end = performance.now() + Math.min(limitMs, LONGEST_SEARCH_MS);
    while (!signal.aborted) {
      const trace = await this.look(payment).catch(() => 'unread');
      if (signal.aborted) break;
      const isLast = performance.now() >= end;
      if (isLast && (trace === 'unclear' || trace === 'unread')) {
        throw new UnconfirmedPayment(payment, trace === 'unclear');
      }
      if (isLast || trace === 'arrived') {
        await this.journal.remove(payment.accountId);
        if (trace === 'arrived') return true;
        throw new Error('The service has no record of this payment.');
      }
      await pause();
    }
    return false;
  }

  private async look({ selection, sentAt, earlierPayments, earlierCredits }: SentPayment): Promise<PaymentTrace> {
    const listed = readPaymentsAround(this.api, Math.min(sentAt, serviceNow()));
    if (selection.kind === 'plan') {
      const records = { earlierPayments, listed: await listed, subscription: await readSubscription(this.api) };
      return traceOfPlan(selection.productId, selection.cycle, records);
    }
    const [payments, { permanentBalance }] = await Promise.all([listed, readCreditBalance(this.api)]);
    return traceOfCredits(selection.productId, {
      earlierPayments,
      listed: payments,
      earlierCredits,
      credits: permanentBalance,
    });
  }
}
