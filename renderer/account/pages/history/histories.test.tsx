/*
 * Runs the credit usage and payment pages over stubbed services, from the first request to the
 * text handed over for saving. The paging checks follow the cursor of one reply into the next
 * request. The export checks compare the saved text, and make sure that nothing is saved after the
 * page is gone or when reading fails.
 */
import { screen } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { gate } from '../../../core/testing/gate';
import { downloadCsv } from '../../csv';
import { renderAccountPage } from '../testing/renderAccountPage';
import { CreditUsagePage } from './CreditUsagePage';
import { PaymentHistory } from './PaymentHistory';

// Replaces the saving alone; the other exports of the module stay real. The mock is shared by the
// tests here, hence the clearing before each.
vi.mock('../../csv', async (original) => ({ ...(await original<object>()), downloadCsv: vi.fn() }));
const saved = vi.mocked(downloadCsv);
beforeEach(() => saved.mockClear());

const usage = (id: string, pluginName: string) => ({
  id,
  pluginName,
  category: '2D',
  creditsUsed: 1200,
  usedAt: '2026-07-02',
});
/**
 * Leaves out the heading row, which has the role `row` as well.
 */
const dataRows = () => screen.getAllByRole('row').slice(1);
const button = (name: string) => screen.findByRole('button', { name });

it('reads the credit usage page by page and keeps what it has when a page fails', async () => {
  const listCreditUsagePage = vi
    .fn()
    .mockResolvedValueOnce({ entries: [usage('a', 'Artwork')], nextCursor: 7 })
    .mockRejectedValueOnce(new Error('Offline'))
    .mockResolvedValueOnce({ entries: [usage('b', 'Sprites')], nextCursor: null });
  const { user } = renderAccountPage(<CreditUsagePage />, { auth: { listCreditUsagePage } });
  await user.click(await button('Load more'));
  expect((await screen.findByRole('alert')).textContent).toContain('Could not load credit usage.');
  // The failed second page must not take the first one off the screen.
  expect(dataRows()).toHaveLength(1);
  await user.click(await button('Retry'));
  await screen.findByText('Sprites');
  expect(dataRows().map((row) => row.textContent)).toEqual([
    'Artwork2D1,200 creditsJul 2, 2026',
    'Sprites2D1,200 creditsJul 2, 2026',
  ]);
  // The retry asks for cursor 7 again and doesn't go back to null, so the first page is read only
  // once.
  expect(listCreditUsagePage.mock.calls).toEqual([
    [1, null],
    [1, 7],
    [1, 7],
  ]);
  expect(screen.queryByRole('button', { name: 'Load more' })).toBeNull();
});

it('exports all credit usage of the period, and nothing once the page is gone', async () => {
  const entries = [usage('a', '=1+1'), usage('b', 'Sprites')];
  // Holds back the reply to the second export until the page has been unmounted.
  const late = gate<typeof entries>();
  // Without a server there are no pages.
  const listCreditUsage = vi.fn(async () => entries);
  const { user, unmount } = renderAccountPage(<CreditUsagePage />, { auth: { listCreditUsage } });
  await screen.findByText('Sprites');
  await user.click(await button('Export CSV'));
  await vi.waitFor(() => expect(saved).toHaveBeenCalledTimes(1));
  // A spreadsheet would take `=1+1` for a formula, and the tab in front keeps it text. The credits
  // are written as 1200, without the separator that the table shows.
  expect(saved.mock.calls[0]).toEqual([
    '\uFEFF"Plugin","Category","Credits used","Date"\r\n' +
      '"\t=1+1","2D","1200","Jul 2, 2026"\r\n"Sprites","2D","1200","Jul 2, 2026"',
    'quorvel-credit-usage.csv',
  ]);

  listCreditUsage.mockReturnValueOnce(late.passed);
  await user.click(await button('Export CSV'));
  unmount();
  late.open(entries);
  // Promise callbacks run before this timer fires, so an unwanted save would have happened by the
  // time of the checks.
  await new Promise((resolve) => setTimeout(resolve));
  // One call fills the table and two come from the exports. The second export did read its
  // entries, so the single save shows that the result was dropped.
  expect(listCreditUsage).toHaveBeenCalledTimes(3);
  expect(saved).toHaveBeenCalledTimes(1);
});

it('keeps the payments when the service repeats a cursor, and exports none of them', async () => {
  const order = (id: number, paymentPurpose: string) => ({
    id,
    orderName: `Order ${id}`,
    paymentPurpose,
    amount: 48400,
    createdAt: '2026-07-01T12:00:00Z',
  });
  // Every reply promises another page at cursor 5, so following the cursors never comes to an end.
  const listPaymentOrders = vi.fn(async (_start: string, _end: string, cursor: number | null) => ({
    items: [cursor === null ? order(1, 'SUBSCRIPTION') : order(2, 'CREDIT')],
    hasNext: true,
    nextCursor: 5,
  }));
  const { user } = renderAccountPage(<PaymentHistory />, { billing: { listPaymentOrders } });
  await user.click(await button('Load more'));
  await screen.findByText('Order 2');
  await user.click(await button('Export CSV'));
  expect((await screen.findByRole('alert')).textContent).toBe('Could not load or export payment history.');
  // An export that can't be completed saves no partial file, and its failure leaves the two
  // payments in the table alone.
  expect(saved).not.toHaveBeenCalled();
  expect(dataRows().map((row) => row.textContent)).toEqual([
    'SubscriptionOrder 1₩48,400Jul 1, 2026',
    'Buy creditsOrder 2₩48,400Jul 1, 2026',
  ]);
});
