import { vi } from 'vitest';
import type { PaymentCallbackResult } from '../../../shared/bridge';
import { BillingService } from '../../account/billing/billingService';
import { DesktopPaymentAuthorizer } from '../../account/billing/paymentAuthorizer';
import { type PaymentFile, PaymentJournal, type SentPayment } from '../../account/billing/paymentJournal';
import { PaymentTracker } from '../../account/billing/paymentTracker';
import type { CheckoutSelection } from '../../account/billing/priceList';
import { installAccountHost, memberSnapshot } from '../../account/testing/accountHost';
import { createHttpServices } from './createHttpServices';

export const CONFIRM_CREDIT = 'POST /billing/payment-orders/confirm';
export const ENROLL = 'POST /billing/subscriptions/enroll/confirm';
export const PAYMENTS = 'GET /billing/payment-orders';
/** 5,000 credits for 48,400. */
export const pack: CheckoutSelection = { kind: 'credit', productId: 2 };

/** What the payment page hands back for credits, and for a card or a plan. */
export const paid = (amount: string) => (query: URLSearchParams) => ({
  paymentKey: 'pay_1',
  orderId: query.get('orderId') ?? '',
  amount,
});
export const authorized = (customerKey: string) => () => ({ authKey: 'auth_1', customerKey });

/** What the service lists. */
interface ListedOrder {
  id: number;
  amount: number | null;
  paymentPurpose?: string;
}

/**
 * The billing of a signed-in customer before a service whose `records` the test writes. The person pays as `result` says,
 * which knows the checkout page's query.
 */
export function startBilling(
  result: (query: URLSearchParams) => PaymentCallbackResult | null | Promise<null> = () => null,
) {
  const records = { orders: [] as ListedOrder[], credits: 300, subscription: null as object | null };
  const host = installAccountHost(
    {
      'GET /members': () => memberSnapshot(),
      [CONFIRM_CREDIT]: () => null,
      [ENROLL]: () => null,
      'GET /billing/subscriptions': () => records.subscription,
      [PAYMENTS]: () => ({
        items: records.orders.map((order) => ({ paymentPurpose: 'CREDIT', orderName: '', createdAt: '', ...order })),
        hasNext: false,
      }),
      'GET /credits/balance': () => ({
        totalBalance: records.credits + 120,
        subscriptionBalance: 120,
        permanentBalance: records.credits,
      }),
      'POST /billing/subscriptions/payment-method/confirm': () => null,
      'PUT /billing/subscriptions/plan': () => null,
      'POST /billing/subscriptions/cancel': () => null,
    },
    {
      startPaymentCallback: () => ({ port: 4321, state: 'secret-state' }),
      waitPaymentCallback: () => result(host.openedPages().at(-1)?.searchParams ?? new URLSearchParams()),
    },
  );
  const onChanged = vi.fn();
  const { apiClient: api } = createHttpServices();
  let journal: readonly SentPayment[] = [];
  const file = {
    load: vi.fn(async () => [...journal]),
    save: vi.fn(async (payments: readonly SentPayment[]) => {
      journal = payments;
    }),
  };
  /** The service as it is after a start of the application. */
  const start = (payments: PaymentFile = file) => {
    const billing = new BillingService({
      api,
      authorizer: new DesktopPaymentAuthorizer('https://web.example/'),
      payments: new PaymentTracker(api, new PaymentJournal(payments)),
      onChanged,
    });
    billing.changeAccount('cus_ana');
    return billing;
  };
  const confirmations = () => host.requests().filter((request) => request.endsWith('/confirm'));
  return { host, records, billing: start(), start, onChanged, confirmations, file, journal: () => journal };
}
