import type { PaymentCallbackResult } from '../../../shared/bridge';
import { billingRequests } from '../../core/api/apiRoutes';
import type { RequestDescriptor } from '../../core/api/requests';
import type { Member } from '../auth/member';
import { type CheckoutSelection, findPack, findPaidPlan } from './priceList';

type Confirmation = (result: PaymentCallbackResult, customer: Member, orderId: string) => RequestDescriptor;

/** How a payment for the selection is confirmed, once its result is found to belong to the order. */
export function confirmationOf(selection: CheckoutSelection): Confirmation {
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

  const plan = findPaidPlan(selection.productId);
  return (result, customer, orderId) =>
    billingRequests.enroll({
      ...authorizedKey(result, customer),
      customerEmail: customer.email,
      planType: plan.type,
      billingCycle: selection.cycle,
      orderId,
    });
}
