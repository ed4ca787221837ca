// @vitest-environment node
import { describe, expect, it, vi } from 'vitest';
import { fetchAllPaymentOrders, PaymentOrderList, paymentOrdersCsv } from './paymentOrders';

/**
 * The quotes and the comma in the name make the CSV test prove its escaping, and `amount` is
 * unknown so that a test can pass text or null to the schema.
 */
const order = (id: number, amount: unknown = 48400) => ({
  id,
  orderName: '5,000 "credits"',
  paymentPurpose: 'CREDIT',
  amount,
  createdAt: '2026-07-01T10:00:00Z',
});

describe('PaymentOrderList', () => {
  it('reads amounts as numbers and a missing cursor as none', () => {
    expect(PaymentOrderList.parse({ items: [order(1, '29900')], hasNext: false })).toEqual({
      items: [order(1, 29900)],
      hasNext: false,
      nextCursor: null,
    });
  });

  // Blank text is trimmed and refused for its length, before Number could turn it into 0. "much"
  // becomes NaN and "-1" becomes -1, and the number check behind the conversion refuses both.
  it.each(['', ' ', 'much', '-1', -1, null])('refuses the amount %j', (amount) => {
    expect(PaymentOrderList.safeParse({ items: [order(1, amount)], hasNext: false }).success).toBe(false);
  });

  it('refuses a next page without a cursor', () => {
    expect(() => PaymentOrderList.parse({ items: [], hasNext: true })).toThrow('Missing payment history cursor');
  });
});

describe('fetchAllPaymentOrders', () => {
  // One page for each cursor, holding a single order whose id is the page's position; null marks
  // the last page. So history(5, 9, null) serves the ids 0, 1 and 2.
  const history = (...nextCursors: (number | null)[]) => {
    const pages = nextCursors.map((nextCursor, id) => ({
      items: [order(id)],
      hasNext: nextCursor !== null,
      nextCursor,
    }));
    return { listPaymentOrders: vi.fn(async () => PaymentOrderList.parse(pages.shift())) };
  };

  it('follows the cursors to the end', async () => {
    const billing = history(5, 9, null);
    expect((await fetchAllPaymentOrders(billing, 'a', 'b')).map(({ id }) => id)).toEqual([0, 1, 2]);
    expect(billing.listPaymentOrders.mock.calls).toEqual([
      ['a', 'b', null],
      ['a', 'b', 5],
      ['a', 'b', 9],
    ]);
  });

  it('gives nothing rather than a part', async () => {
    // The second page names cursor 5 again, so the loop throws before it asks for the third.
    await expect(fetchAllPaymentOrders(history(5, 5, null), 'a', 'b')).rejects.toThrow(
      'Invalid payment history pagination.',
    );
    // The only page is also the last one, yet it is refused: the account is checked before
    // anything is returned.
    await expect(fetchAllPaymentOrders(history(null), 'a', 'b', () => false)).rejects.toThrow(
      'Account changed while exporting payment history.',
    );
  });
});

it('exports codes and dates as they were received', () => {
  expect(paymentOrdersCsv([{ ...order(1), amount: 48400 }], ['Type', 'Product', 'Amount', 'Date'])).toBe(
    '\uFEFF"Type","Product","Amount","Date"\r\n"CREDIT","5,000 ""credits""","48400","2026-07-01T10:00:00Z"',
  );
});
