/*
 * Runs the payment callback over real HTTP on the loopback address: each test starts a listener,
 * visits it as the browser would, and compares the reply with what the waiting side receives. A
 * test page stands in for the document that starts the payment, so that reloading it can end the
 * wait. The tests follow one payment from its start through refusals, a result, a cancel or a
 * timeout, and check that the listener is gone afterwards.
 */
import { afterEach, describe, expect, it, vi } from 'vitest';
import { PaymentCallbackManager } from './paymentCallback';
import { TestPage } from './testing/testPage';

function setUp() {
  const page = new TestPage();
  const { ops } = new PaymentCallbackManager();
  return {
    page,
    start: async () => {
      const { port, state } = await ops.startPaymentCallback({}, page);
      return {
        state,
        visit: (query: Record<string, string>, path = '/payment/callback') =>
          fetch(`http://127.0.0.1:${port}${path}?${new URLSearchParams(query)}`),
      };
    },
    // The operation answers either a plain null or a promise; the async wrapper lets the tests
    // await both alike.
    wait: async () => ops.waitPaymentCallback({}, page),
    cancel: () => ops.cancelPaymentCallback({}, page),
  };
}

afterEach(() => {
  vi.useRealTimers();
});

describe('PaymentCallbackManager', () => {
  it('refuses forged and empty results, takes the right one, and closes', async () => {
    const { start, wait } = setUp();
    expect(await wait()).toBeNull();
    const { state, visit } = await start();
    // 32 random bytes, written as two hex digits each, make 64 characters.
    expect(state).toMatch(/^[0-9a-f]{64}$/);
    // Waiting begins before the bad requests, which shows that none of them settles the result.
    const result = wait();

    for (const [query, path] of [
      [{ code: 'x', state: 'wrong' }, undefined],
      [{ code: 'x' }, undefined],
      [{ code: 'x', state }, '/payment'],
    ] as const) {
      const reply = await visit(query as Record<string, string>, path);
      expect([reply.status, await reply.text()]).toEqual([400, 'Invalid payment callback']);
    }
    // An order id alone is no result, and empty values count as missing.
    const empty = await visit({ state, paymentKey: '', code: '', orderId: 'o' });
    expect([empty.status, await empty.text()]).toEqual([400, 'Missing payment result']);

    // The empty `message` is kept because the parameter is present, while the unknown `other` is
    // dropped.
    const reply = await visit({ state, code: 'PAY_CANCELED', message: '', other: 'x' });
    expect([reply.status, reply.headers.get('cache-control'), reply.headers.get('referrer-policy')]).toEqual([
      200,
      'no-store',
      'no-referrer',
    ]);
    expect(await reply.text()).toBe(
      '앱으로 돌아가 결제 결과를 확인해주세요. Return to the app to check the payment result.',
    );
    expect(await result).toEqual({ code: 'PAY_CANCELED', message: '' });
    // The result stays readable after it has been delivered once.
    expect(await wait()).toEqual({ code: 'PAY_CANCELED', message: '' });
    // The listener has stopped, so the connection itself fails instead of getting a 400.
    await expect(visit({ state, code: 'again' })).rejects.toThrow();
  });

  it('keeps one payment at a time, and starts anew after a result', async () => {
    const { start, wait, cancel } = setUp();
    const first = await start();
    await expect(start()).rejects.toThrow('A payment is already waiting.');
    await first.visit({ state: first.state, paymentKey: 'p' });
    // The first payment is still stored with its result, but no longer listens, so it doesn't
    // block a new one.
    const second = await start();
    expect(second.state).not.toBe(first.state);
    const waiting = wait();
    expect(cancel()).toBeNull();
    expect(await waiting).toBeNull();
    expect(await wait()).toBeNull();
  });

  it('is not left listening by a cancel that comes while it starts', async () => {
    const { start, cancel } = setUp();
    const starting = start();
    // The start has already stored its payment when it reaches its first await, so this cancel
    // finds it.
    cancel();
    await expect(starting).rejects.toThrow('Payment listener unavailable.');
    await start();
    cancel();
  });

  it('ends with the document that waits for it', async () => {
    const { page, start, wait } = setUp();
    const { state, visit } = await start();
    const waiting = wait();
    page.reload();
    expect(await waiting).toBeNull();
    await expect(visit({ state, code: 'late' })).rejects.toThrow();
    await start();
  });

  it('gives up after fifteen minutes', async () => {
    // Just these two are faked: the deadline can be skipped while the other clocks and timers stay
    // real for the HTTP traffic.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    const { start, wait } = setUp();
    const { state, visit } = await start();
    const waiting = wait();
    vi.advanceTimersByTime(900_000);
    expect(await waiting).toBeNull();
    await expect(visit({ state, code: 'late' })).rejects.toThrow();
  });
});
