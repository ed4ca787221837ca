import { describe, expect, it, vi } from 'vitest';
import { authorized, CONFIRM_CREDIT, ENROLL, pack, paid, startBilling } from '../../boot/testing/startBilling';
import { gate } from '../../core/testing/gate';
import { memberSnapshot, refusal } from '../testing/accountHost';
import type { CheckoutSelection } from './priceList';

describe('checkout', () => {
  it('buys credits at the price of the list', async () => {
    const { host, billing, onChanged } = startBilling(paid('48400.0'));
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
    const { host, billing } = startBilling(authorized('cus_ana'));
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
  it.each<[string, CheckoutSelection, Parameters<typeof startBilling>[0], string]>([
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
    const { billing, confirmations, onChanged } = startBilling(result);
    await expect(billing.checkout(selection)).rejects.toThrow(message);
    expect(confirmations()).toEqual([]);
    expect(onChanged).toHaveBeenCalledTimes(1);
  });

  it('sells only what is on the list, to members who can pay', async () => {
    const { host, billing } = startBilling();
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
    const { host, billing, confirmations } = startBilling((query) => {
      host.routes['GET /members'] = () => memberSnapshot({ customerKey: 'cus_ben' });
      return paid('48400')(query);
    });
    await expect(billing.checkout(pack)).rejects.toThrow('The signed-in account changed. Payment was not confirmed.');
    expect(confirmations()).toEqual([]);
  });
});

describe('cancelling a checkout', () => {
  it('ends the wait for the browser, and the next one starts at once', async () => {
    const waiting = gate<null>();
    const { host, billing, confirmations } = startBilling(() => waiting.passed);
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
    const { host, billing } = startBilling();
    host.ops.startPaymentCallback = () => started.passed.then(() => ({ port: 1, state: 's' }));
    const checkout = billing.checkout(pack);
    await vi.waitFor(() => expect(host.argsOf('startPaymentCallback')).toHaveLength(1));
    await billing.cancelCheckout();
    started.open();
    expect(await checkout).toBe(false);
    expect(host.openedPages()).toEqual([]);
  });

  it('counts no more once the person has paid in the browser, such as when they leave the page', async () => {
    const { host, billing, confirmations } = startBilling(paid('48400'));
    host.routes['GET /members'] = async () => {
      if (host.openedPages().length > 0) await billing.cancelCheckout();
      return memberSnapshot();
    };
    host.routes[CONFIRM_CREDIT] = () => billing.cancelCheckout();
    expect(await billing.checkout(pack)).toBe(true);
    expect(confirmations()).toHaveLength(1);
  });
});

it('changes and cancels the subscription', async () => {
  const { host, billing, onChanged } = startBilling();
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
  const { host, billing } = startBilling();
  host.routes['GET /billing/subscriptions'] = answer;
  expect(await billing.getSubscription()).toEqual(subscription);
});
