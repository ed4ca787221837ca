// Each way in which somebody could pay twice: replies that are late or lost, records that don't agree, a computer that
// forgets.
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import {
  authorized,
  CONFIRM_CREDIT,
  ENROLL,
  PAYMENTS,
  pack,
  paid,
  startBilling,
} from '../../boot/testing/startBilling';
import { readServiceClock } from '../../core/api/serviceClock';
import { gate } from '../../core/testing/gate';
import { refusal } from '../testing/accountHost';
import type { BillingService } from './billingService';
import type { CheckoutSelection } from './priceList';

const NO_RECORD = 'The service has no record of this payment.';
const NOT_KNOWN = 'It is not known whether this payment went through.';
const IN_PROGRESS = 'A billing operation is already in progress.';

const plan: CheckoutSelection = { kind: 'plan', productId: 3, cycle: 'MONTHLY' };
const subscribed = { planType: 'PRO', billingCycle: 'MONTHLY', status: 'ACTIVE', cardNumber: '4330-****' };
const ofPack = { id: 2, amount: 48_400 };
const ofPlan = { id: 2, amount: 79_900, paymentPurpose: 'SUBSCRIPTION' };

const pays = paid('48400');
const signs = authorized('cus_ana');
const phase = (billing: BillingService) => billing.operation.getState().phase;
const LOST = { status: 0, errorCode: 'NETWORK_ERROR' };
const MINUTE = 60_000;

/** How a purchase ends: true, or its failure's message. */
const endOf = (checkout: Promise<boolean>) => checkout.catch((error: Error) => error.message);

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'Date', 'performance'] });
});
afterEach(() => {
  vi.useRealTimers();
});

describe('while the reply can come', () => {
  it('only the reply counts: a payment that is listed can still be declined', async () => {
    const { host, records, billing, journal } = startBilling((query) => {
      records.orders = [ofPack];
      return pays(query);
    });
    host.routes[CONFIRM_CREDIT] = async () => {
      await new Promise((resolve) => setTimeout(resolve, 9 * MINUTE));
      return refusal(402, 'The card was declined.');
    };
    const end = endOf(billing.checkout(pack));
    await vi.advanceTimersByTimeAsync(9 * MINUTE - 1000);
    expect(phase(billing)).toBe('confirming');
    await expect(billing.checkout(pack)).rejects.toThrow(IN_PROGRESS);
    await vi.advanceTimersByTimeAsync(2000);
    expect(await end).toBe('The card was declined.');
    expect(journal()).toEqual([]);
  });

  it('the service has all the time that it may take', async () => {
    const { host, billing } = startBilling(signs);
    await billing.checkout(plan);
    const limitOf = (path: string) => host.argsOf('request').find((request) => request.path === path)?.timeoutMs;
    expect([limitOf('/billing/subscriptions'), limitOf('/billing/subscriptions/enroll/confirm')]).toEqual([
      60_000, 600_000,
    ]);
  });
});

describe('once the reply is lost', () => {
  type Records = ReturnType<typeof startBilling>['records'];

  it.each<[string, Partial<Records>, Partial<Records>, Partial<Records>, boolean | string]>([
    ['it went through', {}, {}, { orders: [ofPack], credits: 5300 }, true],
    ['it went through, listed since its page was open', {}, { orders: [ofPack] }, { credits: 5300 }, true],
    ['it was listed and declined', {}, { orders: [ofPack] }, {}, NOT_KNOWN],
    ['it never arrived', {}, {}, {}, NO_RECORD],
    ['it never arrived, and the same was opened and left before', { orders: [ofPack] }, {}, {}, NO_RECORD],
    ['the credits are there, and no payment', {}, {}, { credits: 5300 }, NOT_KNOWN],
    [
      'the same was bought elsewhere, and one of both declined',
      {},
      { orders: [ofPack] },
      { orders: [{ id: 3, amount: 48_400 }, ofPack], credits: 5300 },
      NOT_KNOWN,
    ],
    ['another pack was bought elsewhere', {}, {}, { orders: [{ id: 3, amount: 12_100 }, ofPack], credits: 6300 }, true],
    ['only another pack was bought', {}, {}, { orders: [{ id: 3, amount: 12_100 }], credits: 1300 }, NOT_KNOWN],
    ['a new payment has no amount', {}, {}, { orders: [{ id: 2, amount: null }] }, NOT_KNOWN],
    [
      'an old payment has no amount',
      { orders: [{ id: 1, amount: null }] },
      {},
      { orders: [ofPack], credits: 5300 },
      true,
    ],
  ])('the records tell: %s', async (_, before, whilePaying, after, outcome) => {
    const { host, records, billing, confirmations } = startBilling((query) => {
      Object.assign(records, whilePaying);
      return pays(query);
    });
    Object.assign(records, before);
    host.routes[CONFIRM_CREDIT] = () => {
      Object.assign(records, after);
      return refusal(504);
    };
    const end = endOf(billing.checkout(pack));
    await vi.advanceTimersByTimeAsync(10 * MINUTE);
    expect(phase(billing)).toBe(outcome === true ? 'done' : 'confirming');
    await vi.advanceTimersByTimeAsync(2 * MINUTE);
    expect(await end).toBe(outcome);
    expect(confirmations()).toHaveLength(1);
  });

  it.each<[string, Partial<Records>, boolean | string]>([
    ['it is there', { subscription: subscribed }, true],
    ['its card was declined', { subscription: { ...subscribed, status: 'PAST_DUE' }, orders: [ofPlan] }, NOT_KNOWN],
    ['it was changed at the same time', { subscription: { ...subscribed, nextPlanType: 'ULTRA' } }, NOT_KNOWN],
    ['another one took its place', { subscription: { ...subscribed, planType: 'BASIC' }, orders: [ofPlan] }, NOT_KNOWN],
    ['it is listed only', { orders: [ofPlan] }, NOT_KNOWN],
    ['it never arrived', {}, NO_RECORD],
  ])('the records tell of a plan: %s', async (_, after, outcome) => {
    const { host, records, billing } = startBilling(signs);
    records.subscription = { ...subscribed, status: 'CANCEL_SCHEDULED' };
    host.replies[ENROLL] = LOST;
    const end = endOf(billing.checkout(plan));
    await vi.advanceTimersByTimeAsync(1000);
    Object.assign(records, after);
    await vi.advanceTimersByTimeAsync(12 * MINUTE);
    expect(await end).toBe(outcome);
  });

  it.each([500, 503])('records may be late, also after a failure of the service itself (%i)', async (status) => {
    const { host, records, billing } = startBilling(pays);
    host.replies[CONFIRM_CREDIT] = { status, bodyText: '{"message":"The bank does not answer."}' };
    const first = endOf(billing.checkout(pack));
    await vi.advanceTimersByTimeAsync(50_000);
    Object.assign(records, { orders: [ofPack], credits: 5300 });
    await vi.advanceTimersByTimeAsync(5000);
    expect(await first).toBe(true);
    const second = endOf(billing.checkout(pack));
    await vi.advanceTimersByTimeAsync(70_000);
    expect(await second).toBe(NO_RECORD);
  });

  it('credits that arrived count when the payments could not be read before', async () => {
    const { host, records, billing } = startBilling(pays);
    const list = host.routes[PAYMENTS]!;
    host.routes[PAYMENTS] = () => refusal(503);
    host.routes[CONFIRM_CREDIT] = () => {
      host.routes[PAYMENTS] = list;
      records.credits += 5000;
      return refusal(504);
    };
    expect(await billing.checkout(pack)).toBe(true);
  });

  it('a web page in place of the reply confirms nothing', async () => {
    const { host, billing } = startBilling(pays);
    host.replies[CONFIRM_CREDIT] = { status: 200, bodyText: '<!doctype html><title>This page was blocked</title>' };
    const end = endOf(billing.checkout(pack));
    await vi.advanceTimersByTimeAsync(12 * MINUTE);
    expect(await end).toBe(NO_RECORD);
  });

  it('nothing is looked for that was never sent, or that the service had no time for', async () => {
    const { host, billing, journal } = startBilling(signs);
    const networkCode = 'ERR_CONNECTION_REFUSED';
    host.replies[ENROLL] = { ...LOST, diagnostic: { networkCode } };
    await expect(billing.checkout(plan)).rejects.toThrow(networkCode);
    host.replies[ENROLL] = { status: 429, bodyText: '{"message":"Too many requests."}' };
    await expect(billing.checkout(plan)).rejects.toThrow('Too many requests.');
    expect(journal()).toEqual([]);
  });

  it('billing is locked no longer than a payment can take, and people are told until they have seen it', async () => {
    const { host, records, billing, start, journal } = startBilling(pays);
    host.replies[CONFIRM_CREDIT] = LOST;
    const end = endOf(billing.checkout(pack));
    await vi.advanceTimersByTimeAsync(1000);
    host.replies[PAYMENTS] = { status: 500 };
    await vi.advanceTimersByTimeAsync(12 * MINUTE);
    expect(await end).toBe(NOT_KNOWN);
    await billing.cancelSubscription();
    delete host.replies[PAYMENTS];

    records.orders = [ofPack];
    const restarted = start();
    await vi.waitFor(() => expect(phase(restarted)).toBe('failed'));
    restarted.dismissOutcome();
    await vi.waitFor(() => expect(journal()).toEqual([]));
    expect(phase(start())).toBe('idle');
  });
});

describe('what the member has by now', () => {
  it.each([
    ['the plan', subscribed, 'You already have this plan.'],
    ['another plan', { ...subscribed, planType: 'ULTRA' }, 'You already have a subscription. Change its plan instead.'],
  ])('opens no checkout for %s', async (_what, subscription, message) => {
    const { host, records, billing } = startBilling(signs);
    records.subscription = subscription;
    await expect(billing.checkout(plan)).rejects.toThrow(message);
    expect(host.openedPages()).toEqual([]);
  });

  it('is not confirmed again when it was bought elsewhere while the browser was open', async () => {
    const { records, billing, confirmations } = startBilling(() => {
      records.subscription = subscribed;
      return signs();
    });
    await expect(billing.checkout(plan)).rejects.toThrow('You already have this plan.');
    expect(confirmations()).toEqual([]);
  });

  it('is sold again when it is ending or over', async () => {
    const { records, billing } = startBilling(signs);
    records.subscription = { ...subscribed, status: 'CANCEL_SCHEDULED' };
    expect(await billing.checkout(plan)).toBe(true);
    records.subscription = { ...subscribed, status: 'CANCELED', currentPeriodEnd: '2020-01-01' };
    expect(await billing.checkout(plan)).toBe(true);
  });
});

describe('a new start', () => {
  /** Killed while a payment is being confirmed. */
  async function killed(selection = pack) {
    const view = startBilling(selection.kind === 'plan' ? signs : pays);
    view.host.routes[CONFIRM_CREDIT] = () => new Promise(() => {});
    view.host.routes[ENROLL] = () => new Promise(() => {});
    void view.billing.checkout(selection);
    await vi.waitFor(() => expect(view.confirmations()).toHaveLength(1));
    return view;
  }

  it('finds what was being paid for', async () => {
    const { records, start, journal } = await killed();
    const restarted = start();
    await vi.advanceTimersByTimeAsync(6000);
    expect(phase(restarted)).toBe('confirming');
    Object.assign(records, { orders: [ofPack], credits: 5300 });
    await vi.advanceTimersByTimeAsync(5000);
    expect(restarted.operation.getState()).toEqual({ phase: 'done', action: { kind: 'checkout', selection: pack } });
    expect(journal()).toEqual([]);
  });

  it('sells nothing while the journal can not be read, and finds the payment once it can', async () => {
    const { host, records, file, start, confirmations } = await killed();
    file.load.mockRejectedValueOnce(new Error('EIO')).mockRejectedValueOnce(new Error('EIO'));
    const restarted = start();
    await restarted.cancelSubscription();
    await expect(restarted.checkout(pack)).rejects.toThrow('The payment could not be noted on this computer.');
    expect(host.openedPages()).toHaveLength(1);

    Object.assign(records, { orders: [ofPack], credits: 5300 });
    expect(await restarted.checkout({ kind: 'credit', productId: 1 })).toBe(true);
    expect(restarted.operation.getState()).toEqual({ phase: 'done', action: { kind: 'checkout', selection: pack } });
    expect(confirmations()).toHaveLength(1);
  });

  it('without a connection forgets nothing, although people have seen that the outcome is not known', async () => {
    const { host, records, start, confirmations } = await killed();
    vi.setSystemTime(Date.now() + 60 * MINUTE);
    host.replies[PAYMENTS] = LOST;
    const restarted = start();
    await vi.waitFor(() => expect(phase(restarted)).toBe('failed'));
    restarted.dismissOutcome();
    delete host.replies[PAYMENTS];

    Object.assign(records, { orders: [ofPack], credits: 5300 });
    expect(await restarted.checkout(pack)).toBe(true);
    expect([host.openedPages().length, confirmations().length]).toEqual([1, 1]);
  });

  it('waits minutes, not a year, for a payment from before the clock was set back', async () => {
    const { start } = await killed(plan);
    vi.setSystemTime(Date.now() - 365 * 24 * 60 * MINUTE);
    const restarted = start();
    await vi.advanceTimersByTimeAsync(9 * MINUTE);
    expect(phase(restarted)).toBe('confirming');
    await vi.advanceTimersByTimeAsync(3 * MINUTE);
    expect(phase(restarted)).toBe('failed');
  });
});

describe('the first note of a payment', () => {
  const full = () => Promise.reject(new Error('ENOSPC'));

  it('must be possible before the browser opens; cards, changes and cancelling need none', async () => {
    const { host, billing, file } = startBilling(signs);
    file.save.mockImplementation(full);
    await expect(billing.checkout(plan)).rejects.toThrow('The payment could not be noted on this computer.');
    expect(host.openedPages()).toEqual([]);
    expect(await billing.checkout({ kind: 'card' })).toBe(true);
    await billing.changePlan('PRO', 'MONTHLY');
    await billing.cancelSubscription();
  });

  it('is there before the payment is sent, or nothing is sent', async () => {
    const { host, billing, file, journal, confirmations } = startBilling((query) => {
      file.save.mockImplementationOnce(full);
      return pays(query);
    });
    await expect(billing.checkout(pack)).rejects.toThrow('The payment could not be noted on this computer.');
    expect([confirmations(), journal()]).toEqual([[], []]);

    host.ops.waitPaymentCallback = () => pays(host.openedPages().at(-1)!.searchParams);
    host.routes[CONFIRM_CREDIT] = () => {
      expect(journal()).toMatchObject([{ selection: pack, earlierPayments: [], earlierCredits: 300 }]);
      file.save.mockImplementationOnce(full);
      return null;
    };
    vi.spyOn(console, 'warn').mockImplementation(() => {});
    expect(await billing.checkout(pack)).toBe(true);
  });
});

it.each([-70, 70])('finds a payment with a clock that is wrong by %i days', async (days) => {
  const there = Date.now();
  vi.setSystemTime(there + days * 24 * 60 * MINUTE);
  readServiceClock(new Date(there).toUTCString());
  onTestFinished(() => readServiceClock(new Date().toUTCString()));
  const { host, records, billing } = startBilling(pays);
  const list = host.routes[PAYMENTS]!;
  host.routes[PAYMENTS] = (request) => {
    const { startDate, endDate } = Object.fromEntries(new URL(request.path, 'http://service').searchParams);
    const today = new Date(there).toISOString().slice(0, 10);
    if ([startDate, endDate].some((day) => day && day > today)) return refusal(400, 'The future is not known.');
    const isLongAgo = startDate! < new Date(there - 60 * 24 * 60 * MINUTE).toISOString().slice(0, 10);
    return isLongAgo ? refusal(400, 'Too long ago.') : list(request);
  };
  host.routes[CONFIRM_CREDIT] = () => {
    Object.assign(records, { orders: [ofPack], credits: 5300 });
    return refusal(504);
  };
  expect(await billing.checkout(pack)).toBe(true);
});

describe('another account', () => {
  it('learns nothing of a payment, which its own account is told when it is back', async () => {
    const { host, records, billing, confirmations } = startBilling(signs);
    host.routes[ENROLL] = () => new Promise(() => {});
    void billing.checkout(plan);
    await vi.waitFor(() => expect(confirmations()).toHaveLength(1));
    billing.changeAccount('cus_ben');
    expect(phase(billing)).toBe('idle');
    await billing.cancelSubscription();
    expect(billing.operation.getState()).toEqual({ phase: 'done', action: { kind: 'cancel' } });

    records.subscription = subscribed;
    billing.changeAccount('cus_ana');
    await vi.waitFor(() => expect(phase(billing)).toBe('done'));
    expect(billing.operation.getState()).toMatchObject({ action: { selection: plan } });
  });

  it('waits for no browser of the first, who finds nothing of it later', async () => {
    const waiting = gate<null>();
    const { host, billing } = startBilling(() => waiting.passed);
    host.ops.cancelPaymentCallback = () => waiting.open(null);
    const checkout = billing.checkout(pack);
    await vi.waitFor(() => expect(host.openedPages()).toHaveLength(1));
    billing.changeAccount(null);
    expect(await checkout).toBe(false);
    for (const accountId of ['cus_ben', 'cus_ana']) {
      billing.changeAccount(accountId);
      expect(phase(billing)).toBe('idle');
    }
  });
});
