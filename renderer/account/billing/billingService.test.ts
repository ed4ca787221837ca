import { afterEach, describe, expect, it, vi } from 'vitest';
import type { PaymentCallbackResult } from '../../../shared/bridge';
import { createHttpServices } from '../../boot/testing/createHttpServices';
import { gate } from '../../core/testing/gate';
import { installAccountHost, memberSnapshot, refusal } from '../testing/accountHost';
import { BillingService } from './billingService';
import { DesktopPaymentAuthorizer } from './paymentAuthorizer';
import { PaymentJournal, type SentPayment } from './paymentJournal';
import { PaymentTracker } from './paymentTracker';
import type { CheckoutSelection } from './priceList';

const CONFIRM_CREDIT = 'POST /billing/payment-orders/confirm';
const ENROLL = 'POST /billing/subscriptions/enroll/confirm';
const pack: CheckoutSelection = { kind: 'credit', productId: 2 };
const plan: CheckoutSelection = { kind: 'plan', productId: 3, cycle: 'MONTHLY' };
const subscribed = { planType: 'PRO', billingCycle: 'MONTHLY', status: 'ACTIVE', cardNumber: '4330-****' };

/** A signed-in customer; the person pays as `result` says, which knows the checkout page's query. */
function setUp(result: (query: URLSearchParams) => PaymentCallbackResult | null | Promise<null> = () => null) {
  const host = installAccountHost(
    {
      'GET /members': () => memberSnapshot(),
      [CONFIRM_CREDIT]: () => null,
      [ENROLL]: () => null,
      'GET /billing/subscriptions': () => null,
      'GET /billing/payment-orders': () => ({ items: [], hasNext: false }),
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
    load: async () => [...journal],
    save: async (payments: readonly SentPayment[]) => {
      journal = payments;
    },
  };
  /** The service as it is after a start of the application. */
  const start = () => {
    const billing = new BillingService({
      api,
      authorizer: new DesktopPaymentAuthorizer('https://web.example/'),
      payments: new PaymentTracker(api, new PaymentJournal(file)),
      onChanged,
    });
    billing.changeAccount('cus_ana');
    return billing;
  };
  const confirmations = () => host.requests().filter((request) => request.endsWith('/confirm'));
  return { host, billing: start(), start, onChanged, confirmations, journal: () => journal };
}

const paid = (amount: string) => (query: URLSearchParams) => ({
  paymentKey: 'pay_1',
  orderId: query.get('orderId') ?? '',
  amount,
});

const authorized = (customerKey: string) => () => ({ authKey: 'auth_1', customerKey });

describe('checkout', () => {
  it('buys credits at the price of the list', async () => {
    const { host, billing, onChanged } = setUp(paid('48400.0'));
    expect(await billing.checkout(pack)).toBe(true);
    const [page] = host.openedPages();
    expect(page?.href).toMatch(/^https:\/\/web\.example\/checkout\/native\?/);
    const query = Object.fromEntries(page?.searchParams ?? []);
    expect(Object.entries(query)).toEqual([
      ['kind', 'credit'],
      ['customerKey', 'cus_ana'],
      ['email', 'ana@example.com'],
      ['orderId', expect.stringMatching(/^quorvel-credit-[\da-f-]{36}$/)],
      ['state', 'secret-state'],
      ['redirectUri', 'http://127.0.0.1:4321/payment/callback'],
      ['productId', '2'],
    ]);
    expect(host.bodyOf(CONFIRM_CREDIT)).toEqual({ paymentKey: 'pay_1', orderId: query.orderId, amount: 48400 });
    expect(onChanged).toHaveBeenCalledTimes(1);
    expect(host.argsOf('cancelPaymentCallback')).toHaveLength(1);
  });

  it('subscribes and changes the card with the authorized key', async () => {
    const { host, billing } = setUp(authorized('cus_ana'));
    expect(await billing.checkout({ kind: 'plan', productId: 3, cycle: 'ANNUAL' })).toBe(true);
    const [planPage] = host.openedPages();
    expect([...(planPage?.searchParams.keys() ?? [])].slice(-2)).toEqual(['productId', 'cycle']);
    expect(host.bodyOf(ENROLL)).toEqual({
      authKey: 'auth_1',
      customerKey: 'cus_ana',
      customerEmail: 'ana@example.com',
      planType: 'PRO',
      billingCycle: 'ANNUAL',
      orderId: planPage?.searchParams.get('orderId'),
    });
    expect(await billing.checkout({ kind: 'card' })).toBe(true);
    expect(host.openedPages()[1]?.searchParams.has('productId')).toBe(false);
    expect(host.bodyOf('POST /billing/subscriptions/payment-method/confirm')).toEqual({
      authKey: 'auth_1',
      customerKey: 'cus_ana',
    });
  });

  const mismatch = 'Payment result does not match the order.';
  it.each<[string, CheckoutSelection, Parameters<typeof setUp>[0], string]>([
    ['another amount', pack, paid('1'), mismatch],
    ['another order', pack, () => ({ paymentKey: 'p', orderId: 'quorvel-credit-0', amount: '48400' }), mismatch],
    ['no payment', pack, (query) => ({ ...paid('48400')(query), paymentKey: undefined }), mismatch],
    [
      'the card of somebody else',
      { kind: 'card' },
      authorized('cus_ben'),
      'Billing authorization does not match the customer.',
    ],
    ['a failure', pack, () => ({ code: 'REJECTED', message: 'The card was refused.' }), 'The card was refused.'],
    ['a failure without words', pack, () => ({ code: 'REJECTED' }), 'REJECTED'],
  ])('confirms nothing after %s', async (_result, selection, result, message) => {
    const { billing, confirmations, onChanged } = setUp(result);
    await expect(billing.checkout(selection)).rejects.toThrow(message);
    expect(confirmations()).toEqual([]);
    expect(onChanged).toHaveBeenCalledTimes(1);
  });

  it('sells only what is on the list, to members who can pay', async () => {
    const { host, billing } = setUp();
    const unknown: CheckoutSelection[] = [
      { kind: 'credit', productId: 6 },
      { kind: 'plan', productId: 1, cycle: 'MONTHLY' },
    ];
    for (const selection of unknown) await expect(billing.checkout(selection)).rejects.toThrow('Invalid product.');
    await expect(billing.changePlan('FREE', 'MONTHLY')).rejects.toThrow('Invalid plan.');
    expect(host.requests()).toEqual([]);
    host.routes['GET /members'] = () => memberSnapshot({ customerKey: '' });
    await expect(billing.checkout(pack)).rejects.toThrow('Missing billing customer identity.');
    expect(host.openedPages()).toEqual([]);
  });

  it('does not charge whoever signed in while the browser was open', async () => {
    const { host, billing, confirmations } = setUp((query) => {
      host.routes['GET /members'] = () => memberSnapshot({ customerKey: 'cus_ben' });
      return paid('48400')(query);
    });
    await expect(billing.checkout(pack)).rejects.toThrow('The signed-in account changed. Payment was not confirmed.');
    expect(confirmations()).toEqual([]);
  });
});

describe('nobody pays twice', () => {
  const signed = authorized('cus_ana');
  const phase = (billing: BillingService) => billing.operation.getState().phase;
  const order = (id: number, more: object = {}) => ({
    id,
    amount: 48_400,
    orderName: '',
    paymentPurpose: 'CREDIT',
    createdAt: new Date().toISOString(),
    ...more,
  });

  afterEach(() => {
    vi.useRealTimers();
  });

  it('gives the service all the time that it may take', async () => {
    const { host, billing } = setUp(signed);
    await billing.checkout(plan);
    const limitOf = (path: string) => host.argsOf('request').find((request) => request.path === path)?.timeoutMs;
    expect([limitOf('/billing/subscriptions'), limitOf('/billing/subscriptions/enroll/confirm')]).toEqual([
      60_000, 600_000,
    ]);
  });

  it.each([
    ['the plan', subscribed, 'You already have this plan.'],
    ['another plan', { ...subscribed, planType: 'ULTRA' }, 'You already have a subscription. Change its plan instead.'],
  ])('opens no checkout for a member who has %s by now', async (_what, subscription, message) => {
    const { host, billing } = setUp(signed);
    host.routes['GET /billing/subscriptions'] = () => subscription;
    await expect(billing.checkout(plan)).rejects.toThrow(message);
    expect(host.openedPages()).toEqual([]);
  });

  it('confirms no plan that the member got elsewhere while the browser was open', async () => {
    const { host, billing, confirmations } = setUp(() => {
      host.routes['GET /billing/subscriptions'] = () => subscribed;
      return signed();
    });
    await expect(billing.checkout(plan)).rejects.toThrow('You already have this plan.');
    expect(confirmations()).toEqual([]);
  });

  it('sells again what is ending or over', async () => {
    const { host, billing } = setUp(signed);
    host.routes['GET /billing/subscriptions'] = () => ({ ...subscribed, status: 'CANCEL_SCHEDULED' });
    expect(await billing.checkout(plan)).toBe(true);
    host.routes['GET /billing/subscriptions'] = () => ({
      ...subscribed,
      status: 'CANCELED',
      currentPeriodEnd: '2020-01-01',
    });
    expect(await billing.checkout(plan)).toBe(true);
  });

  it.each([
    ['a reply that got lost', { status: 0, errorCode: 'NETWORK_ERROR' }],
    ['a gateway that lost patience', { status: 504 }],
  ])('looks for the payment after %s, and sells nothing meanwhile', async (_name, reply) => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'Date'] });
    const { host, billing, confirmations, journal } = setUp(signed);
    host.replies[ENROLL] = reply;
    const checkout = billing.checkout(plan);
    await vi.advanceTimersByTimeAsync(20_000);
    expect(phase(billing)).toBe('confirming');
    await expect(billing.checkout(pack)).rejects.toThrow('A billing operation is already in progress.');
    host.routes['GET /billing/subscriptions'] = () => subscribed;
    await vi.advanceTimersByTimeAsync(5_000);
    expect(await checkout).toBe(true);
    expect(confirmations()).toHaveLength(1);
    expect(journal()).toEqual([]);
  });

  it('gives up a payment that can not arrive any more, and at once one that was never sent', async () => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'Date'] });
    const { host, billing, journal } = setUp(signed);
    host.replies[ENROLL] = { status: 502 };
    const lost = expect(billing.checkout(plan)).rejects.toThrow('The service has no record of this payment.');
    await vi.advanceTimersByTimeAsync(590_000);
    expect(phase(billing)).toBe('confirming');
    await vi.advanceTimersByTimeAsync(15_000);
    await lost;
    expect([phase(billing), journal()]).toEqual(['failed', []]);

    const networkCode = 'ERR_CONNECTION_REFUSED';
    host.replies[ENROLL] = { status: 0, errorCode: 'NETWORK_ERROR', diagnostic: { networkCode } };
    await expect(billing.checkout(plan)).rejects.toThrow(networkCode);
    expect(journal()).toEqual([]);
  });

  it('finds credits that were being paid for when the application was killed', async () => {
    const { host, billing, start, confirmations } = setUp(paid('48400'));
    const earlier = [order(1)];
    let items = earlier;
    host.routes['GET /billing/payment-orders'] = () => ({ items, hasNext: false });
    host.routes[CONFIRM_CREDIT] = () => new Promise(() => {});
    void billing.checkout(pack);
    await vi.waitFor(() => expect(confirmations()).toHaveLength(1));

    vi.useFakeTimers({ toFake: ['setTimeout', 'Date'] });
    const restarted = start();
    await vi.advanceTimersByTimeAsync(6_000);
    expect(phase(restarted)).toBe('confirming');
    items = [order(3, { amount: 12_100 }), ...earlier];
    await vi.advanceTimersByTimeAsync(5_000);
    expect(phase(restarted)).toBe('confirming');
    items = [order(4), ...items];
    await vi.advanceTimersByTimeAsync(5_000);
    expect(restarted.operation.getState()).toEqual({ phase: 'done', action: { kind: 'checkout', selection: pack } });
    expect(phase(start())).toBe('idle');
  });

  const NOT_KNOWN = 'It is not known whether this payment went through.';

  it.each<[string, () => unknown, () => unknown, string | true]>([
    ['a new entry', () => [order(1)], () => [order(2), order(1)], true],
    ['no new entry', () => [order(1)], () => [order(1)], 'The service has no record of this payment.'],
    ['a new entry without an amount', () => [order(1)], () => [order(2, { amount: null }), order(1)], NOT_KNOWN],
    ['an old entry without an amount', () => [order(1, { amount: null })], () => [order(2), order(1)], true],
    ['a fresh entry, when it had said nothing before', () => refusal(503), () => [order(2)], true],
    [
      'none but old ones, when it had said nothing before',
      () => refusal(503),
      () => [order(1, { createdAt: '2020-01-01T00:00:00Z' })],
      NOT_KNOWN,
    ],
  ])('takes the service at its word that lists %s after a failure', async (_, before, after, outcome) => {
    const { host, billing, journal } = setUp(paid('48400'));
    const listed = (items: unknown) => (Array.isArray(items) ? { items, hasNext: false } : items);
    host.routes['GET /billing/payment-orders'] = () => listed(before());
    host.routes[CONFIRM_CREDIT] = () => {
      host.routes['GET /billing/payment-orders'] = () => listed(after());
      return refusal(500);
    };
    if (outcome === true) expect(await billing.checkout(pack)).toBe(true);
    else await expect(billing.checkout(pack)).rejects.toThrow(outcome);
    expect(journal()).toEqual([]);
  });

  it('locks billing no longer than a payment can take, and asks again at the next start', async () => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'Date'] });
    const { host, billing, start, journal } = setUp(paid('48400'));
    host.replies[CONFIRM_CREDIT] = { status: 0, errorCode: 'NETWORK_ERROR' };
    host.routes['GET /billing/payment-orders'] = () => ({ items: [], hasNext: false });
    const lost = expect(billing.checkout(pack)).rejects.toThrow(NOT_KNOWN);
    await vi.advanceTimersByTimeAsync(1_000);
    host.routes['GET /billing/payment-orders'] = () => refusal(500);
    await vi.advanceTimersByTimeAsync(590_000);
    expect(phase(billing)).toBe('confirming');
    await vi.advanceTimersByTimeAsync(15_000);
    await lost;
    await billing.cancelSubscription();

    host.routes['GET /billing/payment-orders'] = () => ({ items: [order(1)], hasNext: false });
    const restarted = start();
    await vi.waitFor(() => expect(phase(restarted)).toBe('done'));
    expect(journal()).toEqual([]);
  });

  it('finds a payment whose reply never comes, as after the sleep of the computer', async () => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'Date'] });
    const { host, billing, journal } = setUp(paid('48400'));
    host.routes[CONFIRM_CREDIT] = () => new Promise(() => {});
    const checkout = billing.checkout(pack);
    await vi.advanceTimersByTimeAsync(12_000);
    expect(phase(billing)).toBe('confirming');
    host.routes['GET /billing/payment-orders'] = () => ({ items: [order(1)], hasNext: false });
    await vi.advanceTimersByTimeAsync(5_000);
    expect(await checkout).toBe(true);
    expect(journal()).toEqual([]);
  });

  it.each([-26, 26])('finds a payment with a clock that is wrong by %i hours', async (hours) => {
    const { host, billing } = setUp(paid('48400'));
    const today = Date.now();
    vi.useFakeTimers({ toFake: ['Date'], now: today + hours * 3_600_000 });
    const payments = [order(1, { createdAt: new Date(today - 3_600_000).toISOString() })];
    host.routes['GET /billing/payment-orders'] = ({ path }) => {
      const query = new URL(path, 'http://service').searchParams;
      const isAsked = ({ createdAt }: { createdAt: string }) =>
        createdAt.slice(0, 10) >= query.get('startDate')! && createdAt.slice(0, 10) <= query.get('endDate')!;
      return { items: payments.filter(isAsked), hasNext: false };
    };
    host.routes[CONFIRM_CREDIT] = () => {
      payments.unshift(order(2, { createdAt: new Date(today).toISOString() }));
      return refusal(500);
    };
    expect(await billing.checkout(pack)).toBe(true);
  });

  it('waits ten minutes, not a year, for a payment from before the clock was set back', async () => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'Date'], now: Date.parse('2031-01-01') });
    const { host, billing, start, confirmations } = setUp(signed);
    host.routes[ENROLL] = () => new Promise(() => {});
    void billing.checkout(plan);
    await vi.waitFor(() => expect(confirmations()).toHaveLength(1));
    vi.setSystemTime(Date.parse('2030-01-01'));
    const restarted = start();
    await vi.advanceTimersByTimeAsync(590_000);
    expect(phase(restarted)).toBe('confirming');
    await vi.advanceTimersByTimeAsync(15_000);
    expect(phase(restarted)).toBe('failed');
  });

  it('leaves nothing of a payment to the next account, and tells its own when it is back', async () => {
    const { host, billing, confirmations } = setUp(signed);
    host.routes[ENROLL] = () => new Promise(() => {});
    void billing.checkout(plan);
    await vi.waitFor(() => expect(confirmations()).toHaveLength(1));
    billing.changeAccount('cus_ben');
    expect(phase(billing)).toBe('idle');
    await billing.cancelSubscription();
    expect(billing.operation.getState()).toEqual({ phase: 'done', action: { kind: 'cancel' } });

    host.routes['GET /billing/subscriptions'] = () => subscribed;
    billing.changeAccount('cus_ana');
    await vi.waitFor(() => expect(phase(billing)).toBe('done'));
    expect(billing.operation.getState()).toMatchObject({ action: { selection: plan } });
  });

  it('waits for no browser once the account has changed, and tells it when it is back', async () => {
    const waiting = gate<null>();
    const { host, billing } = setUp(() => waiting.passed);
    host.ops.cancelPaymentCallback = () => waiting.open(null);
    const checkout = billing.checkout(pack);
    await vi.waitFor(() => expect(host.openedPages()).toHaveLength(1));
    billing.changeAccount(null);
    expect(await checkout).toBe(false);
    billing.changeAccount('cus_ben');
    expect(phase(billing)).toBe('idle');
    billing.changeAccount('cus_ana');
    expect(billing.operation.getState()).toEqual({
      phase: 'cancelled',
      action: { kind: 'checkout', selection: pack },
    });
  });
});

describe('cancelling a checkout', () => {
  it('ends the wait for the browser, and the next one starts at once', async () => {
    const waiting = gate<null>();
    const { host, billing, confirmations } = setUp(() => waiting.passed);
    host.ops.cancelPaymentCallback = () => waiting.open(null);
    const checkout = billing.checkout(pack);
    await vi.waitFor(() => expect(host.openedPages()).toHaveLength(1));
    await expect(billing.cancelSubscription()).rejects.toThrow('A billing operation is already in progress.');
    await billing.cancelCheckout();
    expect(await checkout).toBe(false);
    expect(confirmations()).toEqual([]);
    host.ops.waitPaymentCallback = () => paid('48400')(host.openedPages()[1]?.searchParams ?? new URLSearchParams());
    expect(await billing.checkout(pack)).toBe(true);
  });

  it('opens no page when it comes before the browser', async () => {
    const started = gate();
    const { host, billing } = setUp();
    host.ops.startPaymentCallback = () => started.passed.then(() => ({ port: 1, state: 's' }));
    const checkout = billing.checkout(pack);
    await vi.waitFor(() => expect(host.argsOf('startPaymentCallback')).toHaveLength(1));
    await billing.cancelCheckout();
    started.open();
    expect(await checkout).toBe(false);
    expect(host.openedPages()).toEqual([]);
  });

  it('counts until the member is read again, and not once the payment is being confirmed', async () => {
    const { host, billing, confirmations } = setUp(paid('48400'));
    host.routes['GET /members'] = async () => {
      if (host.openedPages().length > 0) await billing.cancelCheckout();
      return memberSnapshot();
    };
    expect(await billing.checkout(pack)).toBe(false);
    expect(confirmations()).toEqual([]);

    host.routes['GET /members'] = () => memberSnapshot();
    host.routes[CONFIRM_CREDIT] = () => billing.cancelCheckout();
    expect(await billing.checkout(pack)).toBe(true);
  });
});

it('changes and cancels the subscription', async () => {
  const { host, billing, onChanged } = setUp();
  await billing.changePlan('ULTRA', 'MONTHLY');
  expect(host.bodyOf('PUT /billing/subscriptions/plan')).toEqual({ planType: 'ULTRA', billingCycle: 'MONTHLY' });
  await billing.cancelSubscription();
  expect(host.bodyOf('POST /billing/subscriptions/cancel')).toBeNull();
  expect(onChanged).toHaveBeenCalledTimes(2);
  host.routes['PUT /billing/subscriptions/plan'] = () => refusal(400, 'Not now');
  await expect(billing.changePlan('PRO', 'MONTHLY')).rejects.toThrow('Not now');
  expect(billing.operation.getState()).toMatchObject({ phase: 'failed', action: { kind: 'change', planType: 'PRO' } });
});

it.each([
  ['nothing', () => null, { planType: 'FREE' }],
  ['a 404', () => refusal(404), { planType: 'FREE' }],
  ['a subscription', () => ({ planType: 'PRO', cardNumber: null }), { planType: 'PRO', cardNumber: null }],
])('reads %s as a subscription', async (_reply, answer, subscription) => {
  const { host, billing } = setUp();
  host.routes['GET /billing/subscriptions'] = answer;
  expect(await billing.getSubscription()).toEqual(subscription);
});
