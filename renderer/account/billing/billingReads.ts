import type { ApiClient, RequestOptions } from '../../core/api/apiClient';
import { unlessNotFound } from '../../core/api/apiError';
import { billingRequests } from '../../core/api/apiRoutes';
import { sendApiRequest } from '../../core/api/requests';
import { ListedPayments, PaymentOrderList } from './paymentOrders';
import { BillingSubscription } from './subscription';

const PAYMENTS_A_PAGE = 100;
const MONTH_MS = 31 * 24 * 60 * 60 * 1000;

/** Who never subscribed has the free plan. */
export async function readSubscription(api: ApiClient, options?: RequestOptions): Promise<BillingSubscription> {
  const read = sendApiRequest(api, billingRequests.subscription(), BillingSubscription.nullable(), options);
  return (await read.catch(unlessNotFound)) ?? { planType: 'FREE' };
}

export function readPaymentOrders(
  api: ApiClient,
  startDate: string,
  endDate: string,
  cursor: number | null,
  options?: RequestOptions,
): Promise<PaymentOrderList> {
  const request = billingRequests.paymentOrders(startDate, endDate, cursor, PAYMENTS_A_PAGE);
  return sendApiRequest(api, request, PaymentOrderList, options);
}

/**
 * The payments since a month before a time. There is no last day: in the service's time zone it may be tomorrow
 * already.
 */
export function readPaymentsAround(api: ApiClient, time: number, options?: RequestOptions): Promise<ListedPayments> {
  const startDate = new Date(time - MONTH_MS).toISOString().slice(0, 10);
  const request = billingRequests.paymentOrders(startDate, '', null, PAYMENTS_A_PAGE);
  return sendApiRequest(api, request, ListedPayments, options);
}
