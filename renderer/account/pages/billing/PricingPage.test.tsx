import { act, screen, within } from '@testing-library/react';
import type { ReactNode } from 'react';
import { expect, it, type Mock, vi } from 'vitest';
import { createHttpServices } from '../../../boot/testing/createHttpServices';
import { gate } from '../../../core/testing/gate';
import { BillingService } from '../../billing/billingService';
import { PaymentJournal } from '../../billing/paymentJournal';
import { PaymentTracker } from '../../billing/paymentTracker';
import { installAccountHost, memberSnapshot, refusal } from '../../testing/accountHost';
import { type FakeServices, renderAccountPage } from '../testing/renderAccountPage';
import { PricingPage } from './PricingPage';
import { SubscriptionManagement } from './SubscriptionManagement';

const paid = {
  planType: 'PRO',
  billingCycle: 'MONTHLY',
  status: 'ACTIVE',
  cardNumber: '5310-****',
  cardCompany: 'Hana',
};

/** The billing of a signed-in member. The person at the browser pays as `authorize` says. */
function setUp({
  page = <PricingPage />,
  subscription = paid,
  authorize = vi.fn(),
  ...fakes
}: Pick<FakeServices, 'pricedPlugins'> & { page?: ReactNode; subscription?: unknown; authorize?: Mock } = {}) {
  const host = installAccountHost({
    'GET /members': () => memberSnapshot(),
    'GET /billing/subscriptions': () => subscription,
    'GET /billing/payment-orders': () => ({ items: [], hasNext: false }),
    'POST /billing/payment-orders/confirm': () => null,
    'PUT /billing/subscriptions/plan': () => null,
    'POST /billing/subscriptions/cancel': () => null,
  });
  const authorizer = { authorize, cancel: vi.fn(async () => {}) };
  const journal = new PaymentJournal({ load: async () => null, save: async () => {} });
  const onChanged = vi.fn();
  const { apiClient: api } = createHttpServices();
  const billing = new BillingService({ api, authorizer, payments: new PaymentTracker(api, journal), onChanged });
  const show = (shown: ReactNode) => renderAccountPage(shown, { ...fakes, billing });
  return { ...show(page), show, host, billing, authorizer, onChanged };
}

const pays = (amount: string) =>
  vi.fn(async ({ orderId }: { orderId: string }) => ({ paymentKey: 'pay_1', orderId, amount }));

const findCard = async (title: string) => {
  const heading = await screen.findByRole('heading', { level: 3, name: title });
  return within(heading.closest('article') ?? heading);
};
/** Buttons of cards are called by what they do and for which card. */
const enabledButton = (card: Pick<typeof screen, 'getByRole'>, name: string) =>
  vi.waitFor(() => {
    const button = card.getByRole('button', { name: (own) => own.startsWith(name) }) as HTMLButtonElement;
    expect(button.disabled).toBe(false);
    return button;
  });

it('buys a credit pack, once it is confirmed, and reads the account again', async () => {
  const authorize = pays('48400');
  const { user, host, billing, onChanged } = setUp({ authorize });
  await user.click(await enabledButton(await findCard('5,000 credits'), 'Buy'));
  const dialog = within(screen.getByRole('dialog', { name: '5,000 credits · ₩48,400' }));
  dialog.getByText(/Subscriptions renew/);
  expect(authorize).not.toHaveBeenCalled();
  const reads = () => host.requests().filter((request) => request === 'GET /billing/subscriptions').length;
  const before = reads();
  await user.click(dialog.getByRole('button', { name: 'Confirm' }));

  const outcome = await screen.findByText('Billing updated. Check your subscription and balance.');
  expect(outcome.parentElement?.textContent).toMatch(/^5,000 creditsBilling/);
  expect(onChanged).toHaveBeenCalledTimes(1);
  await vi.waitFor(() => expect(reads()).toBeGreaterThan(before));

  // Its account isn't told again at the next sign-in.
  for (const accountId of ['cus_ben', null]) act(() => billing.changeAccount(accountId));
  expect(billing.operation.getState().phase).toBe('idle');
});

it('changes the plan of a subscriber without a new payment', async () => {
  const { user, host, authorizer } = setUp();
  await user.click(screen.getByRole('button', { name: 'Annual' }));
  await user.click(await enabledButton(await findCard('Ultra'), 'Change plan'));
  expect(screen.getByRole('dialog', { name: 'Ultra · ₩2,482,920 · Annual' })).toBeTruthy();
  await user.click(screen.getByRole('button', { name: 'Confirm' }));
  await vi.waitFor(() =>
    expect(host.bodyOf('PUT /billing/subscriptions/plan')).toEqual({ planType: 'ULTRA', billingCycle: 'ANNUAL' }),
  );
  expect(authorizer.authorize).not.toHaveBeenCalled();
  // What the service has charged is known to nobody here.
  const outcome = await screen.findByText('Billing updated. Check your subscription and balance.');
  expect(outcome.parentElement?.textContent).toMatch(/^Ultra · AnnualBilling/);
});

it('says why a payment failed', async () => {
  const { user } = setUp({ authorize: pays('1') });
  await user.click(await enabledButton(await findCard('1,000 credits'), 'Buy'));
  await user.click(screen.getByRole('button', { name: 'Confirm' }));
  expect((await screen.findByRole('alert')).textContent).toMatch(
    /Could not confirm the change\..* Payment result does not match the order\. Nothing was paid\.$/,
  );
});

const STOP = 'Stop waiting for authorization';
const GIVEN_UP = 'Authorization was canceled or timed out. No confirmation request was sent.';

/** Begins something in the browser that ends with null when it is cancelled. */
function atTheBrowser(page: ReactNode) {
  const waiting = gate<null>();
  const view = setUp({ page, authorize: vi.fn(() => waiting.passed) });
  view.authorizer.cancel.mockImplementation(async () => waiting.open(null));
  return view;
}

it('gives up a purchase with its page, and says so on the next one', async () => {
  const { user, show, unmount } = atTheBrowser(<PricingPage />);
  const buy = await enabledButton(await findCard('1,000 credits'), 'Buy');
  await user.click(buy);
  await user.click(screen.getByRole('button', { name: 'Confirm' }));
  await screen.findByRole('button', { name: STOP });
  expect(buy.disabled).toBe(true);
  unmount();
  show(<SubscriptionManagement />);
  expect(await screen.findByText(GIVEN_UP)).toBeTruthy();
});

it('shows a change of the card wherever it can be stopped', async () => {
  const { user, show, unmount } = atTheBrowser(<SubscriptionManagement />);
  await user.click(await screen.findByRole('button', { name: 'Change payment card' }));
  await user.click(screen.getByRole('button', { name: 'Confirm' }));
  await screen.findByRole('button', { name: STOP });
  unmount();
  const back = show(<SubscriptionManagement />);
  await user.click(screen.getByRole('button', { name: STOP }));
  await screen.findByText(GIVEN_UP);
  back.unmount();
  show(<SubscriptionManagement />);
  await enabledButton(screen, 'Change payment card');
  expect(screen.queryByText(GIVEN_UP)).toBeNull();
});

it('speaks of no browser while a subscription is cancelled', async () => {
  const cancelled = gate();
  const { user, host } = setUp({ page: <SubscriptionManagement /> });
  host.routes['POST /billing/subscriptions/cancel'] = () => cancelled.passed;
  await user.click(await enabledButton(screen, 'Cancel subscription'));
  await user.click(screen.getByRole('button', { name: 'Confirm' }));
  const status = await screen.findByRole('status');
  expect(status.textContent).toBe('Cancel subscriptionWorking…');
  cancelled.open();
  await screen.findByText('Billing updated. Check your subscription and balance.');
});

it('sells nothing while the subscription is unknown', async () => {
  setUp({ subscription: refusal(500) });
  expect(await screen.findByText('Could not load subscription details.')).toBeTruthy();
  const offers = screen.getAllByRole<HTMLButtonElement>('button', { name: /^(Buy|Subscribe): / });
  expect(offers.map((button) => button.disabled)).toEqual(Array(9).fill(true));
});

it('counts what the credits of a plan are good for', async () => {
  const plugin = (pluginType: string, manifest: object) => ({ pluginType, manifest });
  const plugins = [
    plugin('image.artwork', { creditCost: { base: 11 } }),
    plugin('sprite.sprite', { creditCost: { base: 0 } }),
    plugin('sound.bgm', { creditCost: { base: 1 }, featureCreditCosts: { 60: 40 } }),
    plugin('three_d.ai_maker', { featureCreditCosts: { generate_model: 3500 } }),
  ];
  setUp({ pricedPlugins: { list: async () => plugins } });
  const basic = await findCard('Basic');
  await basic.findByText('318 items');
  const values = ['Game art assets', 'Sprite sheets', 'Background music', '3D generation', 'Vibe Coding'].map(
    (label) => basic.getByText(label).nextSibling?.textContent,
  );
  expect(values).toEqual(['318 items', '—', '—', '1 item', '—']);
});
