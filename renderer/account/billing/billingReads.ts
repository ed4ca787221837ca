import type { ApiClient, RequestOptions } from '../../core/api/apiClient';
import { ApiError } from '../../core/api/apiError';
import { billingRequests } from '../../core/api/apiRoutes';
import { sendApiRequest } from '../../core/api/requests';
import { PaymentOrderList } from './paymentOrders';
import { BillingSubscription } from './subscription';

const PAYMENTS_A_PAGE = 100;

/** Who never subscribed has the free plan. */
export async function readSubscription(api: ApiClient, options?: RequestOptions): Promise<BillingSubscription> {
  const free = { planType: 'FREE' };
  try {
    return (await sendApiRequest(api, billingRequests.subscription(), BillingSubscription.nullable(), options)) ?? free;
  } catch (error) {
    if (error instanceof ApiError && error.status === 404) return free;
    throw error;
  }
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
