import { z } from 'zod';
import { createStore } from 'zustand';
import type { ApiNetworkDiagnostic, PaymentCallbackResult } from '../../../shared/bridge';
import type { ApiClient, RequestOptions } from '../../core/api/apiClient';
import { ApiError } from '../../core/api/apiError';
import { billingRequests, memberRequests } from '../../core/api/apiRoutes';
import { type RequestDescriptor, sendApiRequest } from '../../core/api/requests';
import { type Member, MemberSnapshot } from '../auth/member';
import { historyDateRange } from '../credits/creditHistory';
import { type BillingAction, type BillingOperation, isRunning, isStoppable, NO_OPERATION } from './billingOperation';
import type { PaymentAuthorizer } from './paymentAuthorizer';
import type { PaymentJournal, SentPayment } from './paymentJournal';
import { PaymentOrderList } from './paymentOrders';
import { planOffer } from './planOffer';
import {
  type BillingCycle,
  type CheckoutSelection,
  CREDIT_PACKS,
  PRICING_PLANS,
  type SubscriptionPlanType,
} from './priceList';
import { BillingSubscription } from './subscription';

declare module '../../core/services' {
  interface AppServices {
    /** Absent without the service. Only the public side, so that tests can put a plain object in its place. */
    billing?: Pick<BillingService, keyof BillingService>;
  }
}

/** The service may take minutes to confirm a payment. Whoever gives up earlier pays again for what they then have twice. */
const LONGEST_CONFIRMATION_MS = 600_000;
const LOOK_AGAIN_MS = 5_000;

/** Failures before anything was sent. */
const NEVER_SENT: readonly unknown[] = [
  'ERR_CONNECTION_REFUSED',
  'ERR_NAME_NOT_RESOLVED',
  'ERR_ADDRESS_UNREACHABLE',
  'ERR_INTERNET_DISCONNECTED',
];

const anyReply = z.unknown();

const paidPlans = PRICING_PLANS.filter((plan) => plan.monthly > 0);

function findPlan(productId: number) {
  const plan = paidPlans.find(({ id }) => id === productId);
  if (!plan) throw new Error('Invalid product.');
  return plan;
}

function findPack(productId: number) {
  const pack = CREDIT_PACKS.find(({ id }) => id === productId);
  if (!pack) throw new Error('Invalid product.');
  return pack;
}

type Confirmation = (result: PaymentCallbackResult, customer: Member, orderId: string) => RequestDescriptor;

/** How a payment for the selection is confirmed, once its result is found to belong to the order. */
function confirmationOf(selection: CheckoutSelection): Confirmation {
  if (selection.kind === 'credit') {
    const pack = findPack(selection.productId);
    return ({ paymentKey, orderId: paidOrder, amount }, _customer, orderId) => {
      if (!paymentKey || paidOrder !== orderId || Number(amount) !== pack.amount) {
        throw new Error('Payment result does not match the order.');
      }
      return billingRequests.credit({ paymentKey, orderId, amount: pack.amount });
    };
  }

  const authorizedKey = ({ authKey, customerKey }: PaymentCallbackResult, customer: Member) => {
    if (authKey && customerKey === customer.customerKey) return { authKey, customerKey };
    throw new Error('Billing authorization does not match the customer.');
  };
  if (selection.kind === 'card') return (result, customer) => billingRequests.card(authorizedKey(result, customer));

  const plan = findPlan(selection.productId);
  return (result, customer, orderId) =>
    billingRequests.enroll({
      ...authorizedKey(result, customer),
      customerEmail: customer.email,
      planType: plan.type,
      billingCycle: selection.cycle,
      orderId,
    });
}

/** What a failed confirmation says about the payment. */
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

interface Run {
  action: BillingAction;
  /** Aborted when the person gives up, and when the account changes. */
  abort: AbortController;
}

interface BillingParts {
  api: ApiClient;
  authorizer: PaymentAuthorizer;
  journal: PaymentJournal;
  /** Called after everything that may have changed the subscription or the credits. */
  onChanged(): void;
}

/**
 * Subscriptions, credit packs and their payment. One action runs at a time; a second one is refused. What runs, and how it
 * ended, stands in `operation`: it goes on while people are on other pages.
 */
export class BillingService {
  readonly operation = createStore<BillingOperation>(() => NO_OPERATION);
  private running: Run | null = null;
  private accountId: string | null = null;
  /** What accounts that have gone weren't told yet: a session can end by itself while its owner pays in the browser. */
  private readonly untold = new Map<string | null, BillingOperation>();
  /** Until then a payment from before this start may still turn up. */
  private resumed: Promise<void> = Promise.resolve();

  constructor(private readonly parts: BillingParts) {}

  async getSubscription(options?: RequestOptions): Promise<BillingSubscription> {
    const free = { planType: 'FREE' };
    try {
      return (await this.send(billingRequests.subscription(), BillingSubscription.nullable(), options)) ?? free;
    } catch (error) {
      if (error instanceof ApiError && error.status === 404) return free;
      throw error;
    }
  }

  listPaymentOrders(startDate: string, endDate: string, cursor: number | null): Promise<PaymentOrderList> {
    return this.send(billingRequests.paymentOrders(startDate, endDate, cursor, 100), PaymentOrderList);
  }

  /** Whether the payment was confirmed; false when the person gave up or took too long. */
  checkout(selection: CheckoutSelection): Promise<boolean> {
    return this.exclusive({ kind: 'checkout', selection }, (run) => this.runCheckout(run, selection));
  }

  async changePlan(planType: SubscriptionPlanType, cycle: BillingCycle): Promise<void> {
    if (!paidPlans.some(({ type }) => type === planType)) throw new Error('Invalid plan.');
    await this.exclusive({ kind: 'change', planType, cycle }, (run) =>
      this.confirm(run, billingRequests.plan({ planType, billingCycle: cycle })),
    );
  }

  async cancelSubscription(): Promise<void> {
    await this.exclusive({ kind: 'cancel' }, (run) => this.confirm(run, billingRequests.cancel()));
  }

  /** Ends the wait for the browser. A payment that is already being confirmed runs to its end. */
  async cancelCheckout(): Promise<void> {
    if (isStoppable(this.operation.getState())) await this.giveUp();
  }

  /** Whoever has seen how the last action ended needn't be told again. */
  dismissOutcome(): void {
    if (!isRunning(this.operation.getState())) this.operation.setState(NO_OPERATION, true);
  }

  /**
   * Nothing of one account's billing reaches the next: a wait for the browser ends. A payment that was being confirmed is
   * looked for as soon as its account is back.
   */
  changeAccount(accountId: string | null): void {
    const last = this.operation.getState();
    if (isStoppable(last)) this.untold.set(this.accountId, { ...last, phase: 'cancelled' });
    else if (!isRunning(last)) this.untold.set(this.accountId, last);
    if (this.running) this.giveUp().catch(() => {});
    this.running = null;
    this.accountId = accountId;
    this.operation.setState(this.untold.get(accountId) ?? NO_OPERATION, true);
    this.untold.delete(accountId);
    this.resumed = accountId === null ? Promise.resolve() : this.resume(accountId).catch(() => {});
  }

  private async giveUp(): Promise<void> {
    this.running?.abort.abort();
    await this.parts.authorizer.cancel();
  }

  private async exclusive(action: BillingAction, work: (run: Run) => Promise<boolean>): Promise<boolean> {
    await this.resumed;
    return this.start(action, work);
  }

  private async start(action: BillingAction, work: (run: Run) => Promise<boolean>): Promise<boolean> {
    if (this.running) throw new Error('A billing operation is already in progress.');
    const run: Run = { action, abort: new AbortController() };
    this.running = run;
    try {
      const done = await work(run);
      this.finish(run, { phase: done ? 'done' : 'cancelled', action });
      return done;
    } catch (error) {
      // What was given up fails in many ways; none of them is news.
      const gaveUp = run.abort.signal.aborted;
      this.finish(run, gaveUp ? { phase: 'cancelled', action } : { phase: 'failed', action, error });
      if (gaveUp) return false;
      throw error;
    }
  }

  /** Not for a run whose account has gone. */
  private show(run: Run, operation: BillingOperation): void {
    if (this.running === run) this.operation.setState(operation, true);
  }

  private finish(run: Run, outcome: BillingOperation): void {
    if (this.running !== run) return;
    this.show(run, outcome);
    this.running = null;
    if (outcome.phase !== 'cancelled') this.parts.onChanged();
  }

  private async runCheckout(run: Run, selection: CheckoutSelection): Promise<boolean> {
    const confirmation = confirmationOf(selection);
    this.show(run, { phase: 'authorizing', action: run.action });
    const { signal } = run.abort;

    const customer = await this.readCustomer(selection, signal);
    const { customerKey, email } = customer;
    if (!customerKey) throw new Error('Missing billing customer identity.');

    const orderId = `quorvel-${selection.kind}-${crypto.randomUUID()}`;
    const result = await this.parts.authorizer.authorize({ selection, customerKey, email, orderId });
    if (!result || signal.aborted) return false;
    if (result.code) throw new Error(result.message || result.code);
    this.show(run, { phase: 'authorized', action: run.action });

    // The browser may have taken minutes: pay only for the account that began, and for nothing that it has by now.
    const [member, earlierPayments] = await Promise.all([
      this.readCustomer(selection, signal),
      selection.kind === 'credit' ? this.listPaymentIds().catch(() => null) : null,
    ]);
    if (signal.aborted) return false;
    if (member.customerKey !== customerKey) {
      throw new Error('The signed-in account changed. Payment was not confirmed.');
    }

    const request = confirmation(result, member, orderId);
    if (selection.kind === 'card') return this.confirm(run, request);
    return this.confirm(run, request, { accountId: customerKey, selection, sentAt: Date.now(), earlierPayments });
  }

  /** The member, if the selection can still be sold to them: the page that offered it may have been open for hours. */
  private async readCustomer(selection: CheckoutSelection, signal: AbortSignal): Promise<Member> {
    const [{ member }, subscription] = await Promise.all([
      this.send(memberRequests.member(), MemberSnapshot, { signal }),
      selection.kind === 'plan' ? this.getSubscription({ signal }) : null,
    ]);
    if (selection.kind === 'plan' && subscription) {
      const offer = planOffer(subscription, findPlan(selection.productId), selection.cycle);
      if (!offer.isOpen) throw new Error('You already have this plan.');
      if (offer.byChange) throw new Error('You already have a subscription. Change its plan instead.');
    }
    return member;
  }

  /** Has the service carry something out. Once it is sent, nothing takes it back. */
  private async confirm(run: Run, request: RequestDescriptor, payment?: SentPayment): Promise<boolean> {
    this.show(run, { phase: 'confirming', action: run.action });
    const { signal } = run.abort;
    const { journal } = this.parts;
    if (payment) await journal.add(payment);
    try {
      if (!signal.aborted) await this.send(request, anyReply, { timeoutMs: LONGEST_CONFIRMATION_MS });
    } catch (error) {
      const outcome = outcomeOf(error, signal.aborted);
      if (payment && outcome !== 'refused') {
        return this.settle(run, payment, outcome === 'finished' ? 0 : payment.sentAt + LONGEST_CONFIRMATION_MS);
      }
      if (payment) await journal.remove(payment.accountId);
      throw error;
    }
    if (payment) await journal.remove(payment.accountId);
    return !signal.aborted;
  }

  /** Takes up the payment that was being confirmed when the application ended, or when the account signed out. */
  private async resume(accountId: string): Promise<void> {
    const payment = await this.parts.journal.find(accountId);
    if (!payment || this.accountId !== accountId) return;
    const action: BillingAction = { kind: 'checkout', selection: payment.selection };
    this.start(action, (run) => {
      this.show(run, { phase: 'confirming', action });
      return this.settle(run, payment, payment.sentAt + LONGEST_CONFIRMATION_MS);
    }).catch(() => {}); // the outcome says it
  }

  /** Looks whether a payment has arrived, until it has or can't any more. The journal keeps it when its account goes. */
  private async settle(run: Run, payment: SentPayment, end: number): Promise<boolean> {
    while (!run.abort.signal.aborted) {
      const isLast = Date.now() >= end;
      const hasArrived = await this.hasArrived(payment).catch(() => null);
      if (run.abort.signal.aborted) break;
      if (hasArrived || (hasArrived === false && isLast)) {
        await this.parts.journal.remove(payment.accountId);
        if (hasArrived) return true;
        throw new Error('The service has no record of this payment.');
      }
      await new Promise((resolve) => setTimeout(resolve, LOOK_AGAIN_MS));
    }
    return false;
  }

  private async hasArrived({ selection, earlierPayments }: SentPayment): Promise<boolean> {
    if (selection.kind === 'plan') {
      return !planOffer(await this.getSubscription(), findPlan(selection.productId), selection.cycle).isOpen;
    }
    if (!earlierPayments) return false;
    const { amount } = findPack(selection.productId);
    return (await this.listPaymentIds(amount)).some((id) => !earlierPayments.includes(id));
  }

  /** The newest payments for credits; with an amount, only those. */
  private async listPaymentIds(amount?: number): Promise<number[]> {
    const { startDate, endDate } = historyDateRange(1, new Date());
    const { items } = await this.listPaymentOrders(startDate, endDate, null);
    return items
      .filter((order) => order.paymentPurpose !== 'SUBSCRIPTION' && (amount === undefined || order.amount === amount))
      .map(({ id }) => id);
  }

  private send<T>(request: RequestDescriptor, schema: z.ZodType<T>, options?: RequestOptions): Promise<T> {
    return sendApiRequest(this.parts.api, request, schema, options);
  }
}
