import { z } from 'zod';
import { createStore } from 'zustand';
import type { ApiClient } from '../../core/api/apiClient';
import { billingRequests, memberRequests } from '../../core/api/apiRoutes';
import { type RequestDescriptor, sendApiRequest } from '../../core/api/requests';
import { serviceNow } from '../../core/api/serviceClock';
import { type Member, MemberSnapshot } from '../auth/member';
import { type BillingAction, type BillingOperation, isRunning, NO_OPERATION } from './billingOperation';
import { readPaymentOrders, readSubscription } from './billingReads';
import { confirmationOf } from './checkoutConfirmation';
import type { PaymentAuthorizer } from './paymentAuthorizer';
import { UnconfirmedPayment } from './paymentFailures';
import type { SentPayment } from './paymentJournal';
import type { PaymentOrderList } from './paymentOrders';
import { LONGEST_CONFIRMATION_MS, type PaymentTracker } from './paymentTracker';
import { planOffer } from './planOffer';
import {
  type BillingCycle,
  type CheckoutSelection,
  findPaidPlan,
  PAID_PLANS,
  type SubscriptionPlanType,
} from './priceList';
import type { BillingSubscription } from './subscription';

declare module '../../core/services' {
  interface AppServices {
    /** Absent without the service. Only the public side, so that tests can put a plain object in its place. */
    billing?: Pick<BillingService, keyof BillingService>;
  }
}

interface Run {
  action: BillingAction;
  /** Aborted when the person gives up, and when the account changes. */
  abort: AbortController;
  /** Whether a payment may have been sent. */
  isSent?: boolean;
}

interface BillingParts {
  api: ApiClient;
  authorizer: PaymentAuthorizer;
  payments: PaymentTracker;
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

  constructor(private readonly parts: BillingParts) {}

  getSubscription(): Promise<BillingSubscription> {
    return readSubscription(this.parts.api);
  }

  listPaymentOrders(startDate: string, endDate: string, cursor: number | null): Promise<PaymentOrderList> {
    return readPaymentOrders(this.parts.api, startDate, endDate, cursor);
  }

  /** Whether the payment was confirmed; false when the person gave up or took too long. */
  checkout(selection: CheckoutSelection): Promise<boolean> {
    return this.exclusive({ kind: 'checkout', selection }, (run) => this.runCheckout(run, selection));
  }

  async changePlan(planType: SubscriptionPlanType, billingCycle: BillingCycle): Promise<void> {
    if (!PAID_PLANS.some(({ type }) => type === planType)) throw new Error('Invalid plan.');
    await this.exclusive({ kind: 'change', planType, cycle: billingCycle }, (run) =>
      this.carryOut(run, billingRequests.plan({ planType, billingCycle })),
    );
  }

  async cancelSubscription(): Promise<void> {
    await this.exclusive({ kind: 'cancel' }, (run) => this.carryOut(run, billingRequests.cancel()));
  }

  /** Ends the wait for the browser. A payment that is already being confirmed runs to its end. */
  async cancelCheckout(): Promise<void> {
    if (this.operation.getState().phase === 'authorizing') await this.giveUp();
  }

  /** People have seen how the last action ended. */
  dismissOutcome(): void {
    const last = this.operation.getState();
    if (isRunning(last)) return;
    // Any other unconfirmed payment stays in the journal, and is looked for before the next purchase.
    if (last.phase === 'failed' && last.error instanceof UnconfirmedPayment && last.error.isFinal) {
      void this.parts.payments.forget(last.error.payment);
    }
    this.operation.setState(NO_OPERATION, true);
  }

  /**
   * Nothing of one account's billing reaches the next: a wait for the browser ends. A payment that was being confirmed is
   * looked for as soon as its account is back.
   */
  changeAccount(accountId: string | null): void {
    if (this.running) this.giveUp().catch(() => {});
    this.running = null;
    this.accountId = accountId;
    this.operation.setState(NO_OPERATION, true);
    if (accountId !== null) void this.resume(accountId);
  }

  private async giveUp(): Promise<void> {
    this.running?.abort.abort();
    await this.parts.authorizer.cancel();
  }

  private async exclusive(action: BillingAction, work: (run: Run) => Promise<boolean>): Promise<boolean> {
    if (this.running) throw new Error('A billing operation is already in progress.');
    const run: Run = { action, abort: new AbortController() };
    this.running = run;
    try {
      const done = await work(run);
      this.finish(run, { phase: done ? 'done' : 'cancelled', action: run.action });
      return done;
    } catch (error) {
      // An aborted run can fail in many ways, and none of them needs a message.
      const gaveUp = run.abort.signal.aborted;
      const { action, isSent } = run;
      this.finish(run, gaveUp ? { phase: 'cancelled', action } : { phase: 'failed', action, error, isUnpaid: !isSent });
      if (gaveUp) return false;
      throw error;
    }
  }

  /** Ignores a stale run, whose account has gone. */
  private show(run: Run, operation: BillingOperation): void {
    if (this.running === run) this.operation.setState(operation, true);
  }

  private showConfirming(run: Run): void {
    this.show(run, { phase: 'confirming', action: run.action });
  }

  private finish(run: Run, outcome: BillingOperation): void {
    if (this.running !== run) return;
    this.operation.setState(outcome, true);
    this.running = null;
    if (outcome.phase !== 'cancelled') this.parts.onChanged();
  }

  private async runCheckout(run: Run, selection: CheckoutSelection): Promise<boolean> {
    const { authorizer, payments } = this.parts;
    const { action, abort } = run;
    const { signal } = abort;
    const confirmation = confirmationOf(selection);
    this.show(run, { phase: 'authorizing', action });
    const isPurchase = selection.kind !== 'card';
    const [{ customerKey, email }, earlierPayments] = await Promise.all([
      this.readCustomer(selection, signal),
      isPurchase ? payments.listEarlierPayments(signal) : null,
    ]);
    if (!customerKey) throw new Error('Missing billing customer identity.');
    const unsettled = isPurchase && (await payments.prepare(customerKey));
    // This purchase may be a duplicate of the unsettled one: whoever still wants it can buy it afterwards.
    if (unsettled) return this.settle(run, unsettled);
    if (signal.aborted) return false;

    const orderId = `quorvel-${selection.kind}-${crypto.randomUUID()}`;
    const result = await authorizer.authorize({ selection, customerKey, email, orderId });
    if (!result || signal.aborted) return false;
    if (result.code) throw new Error(result.message || result.code);
    // People have done their part, and may leave the page.
    this.showConfirming(run);

    // The browser may have taken minutes: pay only for the account that began, and for nothing that it has by now.
    const [member, earlierCredits] = await Promise.all([
      this.readCustomer(selection, signal),
      selection.kind === 'credit' ? payments.readEarlierCredits(signal) : null,
    ]);
    if (signal.aborted) return false;
    if (member.customerKey !== customerKey) {
      throw new Error('The signed-in account changed. Payment was not confirmed.');
    }

    const request = confirmation(result, member, orderId);
    if (selection.kind === 'card') return this.carryOut(run, request);
    run.isSent = true;
    const payment = { accountId: customerKey, selection, sentAt: serviceNow(), earlierPayments, earlierCredits };
    return payments.confirm(payment, () => this.send(request), signal);
  }

  /** The member, if the selection can still be sold to them: the page that offered it may have been open for hours. */
  private async readCustomer(selection: CheckoutSelection, signal: AbortSignal): Promise<Member> {
    const { api } = this.parts;
    const [{ member }, subscription] = await Promise.all([
      sendApiRequest(api, memberRequests.member(), MemberSnapshot, { signal }),
      selection.kind === 'plan' ? readSubscription(api, { signal }) : null,
    ]);
    if (selection.kind === 'plan' && subscription) {
      const offer = planOffer(subscription, findPaidPlan(selection.productId), selection.cycle);
      if (!offer.isOpen) throw new Error('You already have this plan.');
      if (offer.byChange) throw new Error('You already have a subscription. Change its plan instead.');
    }
    return member;
  }

  /** For idempotent requests: a duplicate costs nothing. */
  private async carryOut(run: Run, request: RequestDescriptor): Promise<boolean> {
    this.showConfirming(run);
    await this.send(request);
    return true;
  }

  private send(request: RequestDescriptor): Promise<unknown> {
    return sendApiRequest(this.parts.api, request, z.unknown(), { timeoutMs: LONGEST_CONFIRMATION_MS });
  }

  /** Takes up the payment that was being confirmed when this account was here last. */
  private async resume(accountId: string): Promise<void> {
    // A journal that can't be read now is read again before the next purchase.
    const payment = await this.parts.payments.findUnsettled(accountId).catch(() => undefined);
    if (!payment || this.accountId !== accountId || this.running) return;
    const action: BillingAction = { kind: 'checkout', selection: payment.selection };
    await this.exclusive(action, (run) => this.settle(run, payment)).catch(() => {}); // `operation` shows the failure
  }

  private settle(run: Run, payment: SentPayment): Promise<boolean> {
    run.action = { kind: 'checkout', selection: payment.selection };
    run.isSent = true;
    this.showConfirming(run);
    return this.parts.payments.settle(payment, run.abort.signal);
  }
}
