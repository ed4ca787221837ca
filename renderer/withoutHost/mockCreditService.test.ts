// @vitest-environment node
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { MockCreditService } from './mockCreditService';

// The service waits on setTimeout before it answers; fake timers let the tests skip those waits.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/**
 * Runs the timers until the operation is done, then returns the operation itself, so its result or
 * its error reaches the test.
 */
async function now<T>(operation: Promise<T>): Promise<T> {
  // Takes up a rejection that comes while the timers run, which would otherwise count as unhandled
  // before the test looks at it.
  const settled = operation.catch(() => {});
  await vi.runAllTimersAsync();
  await settled;
  return operation;
}

it('spends the credits of the subscription first and refunds to the purchased ones', async () => {
  const credits = new MockCreditService();
  const { transaction, balance } = await now(
    credits.deductCredits({ cost: 3200, pluginType: 'image.artwork', jobId: 'j1' }),
  );
  // Of the 3200, the subscription pays its 3000 and the purchased credits 200 of their 500.
  expect(balance).toMatchObject({ subscription_credits: 0, purchased_credits: 300 });
  expect(transaction).toMatchObject({ amount: -3200, balance_after: 300, description: 'Generation: image.artwork' });
  await expect(now(credits.deductCredits({ cost: 301, pluginType: 'x', jobId: 'j2' }))).rejects.toThrow(
    'Insufficient credits: need 301, have 300',
  );
  const refund = await now(credits.refundCredits({ originalTransactionId: transaction.transaction_id }));
  // The whole 3200 joins the 300 purchased credits; the subscription stays empty.
  expect(refund.balance).toMatchObject({ subscription_credits: 0, purchased_credits: 3500 });
  expect(refund.transaction).toMatchObject({ type: 'refund', amount: 3200, job_id: 'j1' });
});

it('holds reserved credits back until they are confirmed or released', async () => {
  const credits = new MockCreditService();
  const { reservationId, balance } = await now(credits.reserveCredits({ cost: 400, jobId: 'bake' }));
  expect(balance).toMatchObject({ total_credits: 3500, reserved_credits: 400, available_credits: 3100 });
  // The newest transaction comes first, so this is the reservation, whose type can't be refunded.
  const [reserve] = await now(credits.getTransactions());
  await expect(now(credits.refundCredits({ originalTransactionId: reserve?.transaction_id ?? '' }))).rejects.toThrow(
    'Original deduct transaction not found',
  );
  // Available credits stay at 3100: the 400 held back are now spent instead.
  expect((await now(credits.confirmReservation(reservationId))).balance).toMatchObject({
    subscription_credits: 2600,
    purchased_credits: 500,
    available_credits: 3100,
  });
  // Confirming has already used up the reservation.
  await expect(now(credits.releaseReservation(reservationId))).rejects.toThrow('Reservation not found: RES_bake');
});
