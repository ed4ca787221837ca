import { z } from 'zod';
import { toCsv } from '../csv';

const amountSchema = z.union([z.number(), z.string().trim().min(1).transform(Number)]).pipe(z.number().nonnegative());

const PaymentOrder = z.object({
  id: z.number(),
  orderName: z.string(),
  /** SUBSCRIPTION; anything else is a credit pack. */
  paymentPurpose: z.string(),
  amount: amountSchema,
  createdAt: z.string(),
});
type PaymentOrder = z.infer<typeof PaymentOrder>;

export const PaymentOrderList = z
  .object({
    items: z.array(PaymentOrder),
    hasNext: z.boolean(),
    nextCursor: z.number().nullable().default(null),
  })
  .refine((list) => !list.hasNext || list.nextCursor !== null, 'Missing payment history cursor');
export type PaymentOrderList = z.infer<typeof PaymentOrderList>;

/** The same list for those who only look for a payment in it: what of an entry can't be read is null. */
export const ListedPayments = z.object({
  items: z.array(
    z
      .object({
        id: PaymentOrder.shape.id.nullable().catch(null),
        paymentPurpose: PaymentOrder.shape.paymentPurpose.nullable().catch(null),
        amount: amountSchema.nullable().catch(null),
      })
      .catch({ id: null, paymentPurpose: null, amount: null }),
  ),
  hasNext: z.boolean().catch(true),
});
export type ListedPayments = z.infer<typeof ListedPayments>;

interface PaymentHistory {
  listPaymentOrders(startDate: string, endDate: string, cursor: number | null): Promise<PaymentOrderList>;
}

/** Every payment between two days, or a failure: never a part of them. */
export async function fetchAllPaymentOrders(
  billing: PaymentHistory,
  startDate: string,
  endDate: string,
  isCurrent: () => boolean = () => true,
): Promise<PaymentOrder[]> {
  const orders: PaymentOrder[] = [];
  const seen = new Set<number>();
  let cursor: number | null = null;
  while (true) {
    const page: PaymentOrderList = await billing.listPaymentOrders(startDate, endDate, cursor);
    if (!isCurrent()) throw new Error('Account changed while exporting payment history.');
    orders.push(...page.items);
    if (!page.hasNext) return orders;
    cursor = page.nextCursor;
    if (cursor === null || seen.has(cursor)) throw new Error('Invalid payment history pagination.');
    seen.add(cursor);
  }
}

/** Codes and dates stand as the service wrote them: the file is for other programs. */
export function paymentOrdersCsv(orders: readonly PaymentOrder[], header: readonly string[]): string {
  return toCsv([
    header,
    ...orders.map((order) => [order.paymentPurpose, order.orderName, String(order.amount), order.createdAt]),
  ]);
}
