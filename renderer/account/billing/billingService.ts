import { z } from 'zod';
import type { PaymentCallbackResult } from '../../../shared/bridge';
import type { ApiClient } from '../../core/api/apiClient';
import { ApiError } from '../../core/api/apiError';
import { billingRequests, memberRequests } from '../../core/api/apiRoutes';
import { type RequestDescriptor, sendApiRequest } from '../../core/api/requests';
import { type Member, MemberSnapshot } from '../auth/member';
import type { PaymentAuthorizer } from './paymentAuthorizer';
import { PaymentOrderList } from './paymentOrders';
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

const anyReply = z.unknown();

const paidPlans = PRICING_PLANS.filter((plan) => plan.monthly > 0);

type Confirmation = (result: PaymentCallbackResult, customer: Member, orderId: string) => RequestDescriptor;

/** How a payment for the selection is confirmed, once its result is found to belong to the order. */
function confirmationOf(selection: CheckoutSelection): Confirmation {
  if (selection.kind === 'credit') {
    const pack = CREDIT_PACKS.find(({ id }) => id === selection.productId);
    if (!pack) throw new Error('Invalid product.');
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

  const plan = paidPlans.find(({ id }) => id === selection.productId);
  if (!plan) throw new Error('Invalid product.');
  return (result, customer, orderId) =>
    billingRequests.enroll({
      ...authorizedKey(result, customer),
      customerEmail: customer.email,
      planType: plan.type,
      billingCycle: selection.cycle,
      orderId,
    });
}

/** Subscriptions, credit packs and their payment. One change runs at a time; a second one is refused. */
export class BillingService {
  private busy = false;
  /** Raised by every cancellation, so that a running checkout notices. */
  private cancellation = 0;

  constructor(
    private readonly api: ApiClient,
    private readonly authorizer: PaymentAuthorizer,
    /** Called after every change of the subscription or the credits. */
    private readonly onChanged: () => void = () => {},
  ) {}

  async getSubscription(): Promise<BillingSubscription> {
    const free = { planType: 'FREE' };
    try {
      return (await sendApiRequest(this.api, billingRequests.subscription(), BillingSubscription.nullable())) ?? free;
    } catch (error) {
      if (error instanceof ApiError && error.status === 404) return free;
      throw error;
    }
  }

  listPaymentOrders(startDate: string, endDate: string, cursor: number | null): Promise<PaymentOrderList> {
    return sendApiRequest(this.api, billingRequests.paymentOrders(startDate, endDate, cursor, 100), PaymentOrderList);
  }

  /** Whether the payment was confirmed; false when the person gave up or took too long. */
  checkout(selection: CheckoutSelection): Promise<boolean> {
    return this.exclusive(() => this.runCheckout(selection));
  }

  async changePlan(planType: SubscriptionPlanType, billingCycle: BillingCycle): Promise<void> {
    if (!paidPlans.some(({ type }) => type === planType)) throw new Error('Invalid plan.');
    await this.exclusive(async () => {
      await sendApiRequest(this.api, billingRequests.plan({ planType, billingCycle }), anyReply);
      this.onChanged();
    });
  }

  async cancelSubscription(): Promise<void> {
    await this.exclusive(async () => {
      await sendApiRequest(this.api, billingRequests.cancel(), anyReply);
      this.onChanged();
    });
  }

  /** Ends the wait for the browser. A payment that is already being confirmed runs to its end. */
  async cancelCheckout(): Promise<void> {
    this.cancellation += 1;
    await this.authorizer.cancel();
  }

  private async exclusive<T>(operation: () => Promise<T>): Promise<T> {
    if (this.busy) throw new Error('A billing operation is already in progress.');
    this.busy = true;
    try {
      return await operation();
    } finally {
      this.busy = false;
    }
  }

  private async runCheckout(selection: CheckoutSelection): Promise<boolean> {
    const begun = this.cancellation;
    const isCancelled = () => this.cancellation !== begun;
    const confirmation = confirmationOf(selection);

    const customer = await this.readMember();
    if (isCancelled()) return false;
    if (!customer.customerKey) throw new Error('Missing billing customer identity.');

    const orderId = `quorvel-${selection.kind}-${crypto.randomUUID()}`;
    const { customerKey, email } = customer;
    const result = await this.authorizer.authorize({ selection, customerKey, email, orderId });
    if (!result || isCancelled()) return false;
    if (result.code) throw new Error(result.message || result.code);

    // The browser may have taken minutes: pay only for the account that began.
    const member = await this.readMember();
    if (isCancelled()) return false;
    if (member.customerKey !== customerKey) {
      throw new Error('The signed-in account changed. Payment was not confirmed.');
    }

    await sendApiRequest(this.api, confirmation(result, member, orderId), anyReply);
    this.onChanged();
    return true;
  }

  private async readMember(): Promise<Member> {
    return (await sendApiRequest(this.api, memberRequests.member(), MemberSnapshot)).member;
  }
}
