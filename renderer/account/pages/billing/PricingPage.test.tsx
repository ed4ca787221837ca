import { screen, within } from '@testing-library/react';
import type { ReactNode } from 'react';
import { expect, it, vi } from 'vitest';
import { DesktopProductProvider } from '../../../core/DesktopProductProvider';
import { SessionStore } from '../../../core/sessionStore';
import { gate } from '../../../core/testing/gate';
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

function setUp({ page = <PricingPage />, ...fakes }: FakeServices & { page?: ReactNode } = {}) {
  const billing = {
    getSubscription: vi.fn(async () => paid),
    checkout: vi.fn(async () => true),
    changePlan: vi.fn(async () => {}),
    cancelSubscription: vi.fn(async () => {}),
    cancelCheckout: vi.fn(async () => {}),
    ...fakes.billing,
  };
  const auth = { invalidateBillingCache: vi.fn() };
  const view = renderAccountPage(<DesktopProductProvider>{page}</DesktopProductProvider>, { auth, ...fakes, billing });
  return { ...view, billing, auth };
}

const findCard = async (title: string) => {
  const heading = await screen.findByRole('heading', { level: 3, name: title });
  return within(heading.closest('article') ?? heading);
};
const enabledButton = (card: Awaited<ReturnType<typeof findCard>>, name: string) =>
  vi.waitFor(() => {
    const button = card.getByRole('button', { name }) as HTMLButtonElement;
    expect(button.disabled).toBe(false);
    return button;
  });

it('buys a credit pack, once it is confirmed, and reads the account again', async () => {
  const { user, billing } = setUp();
  await user.click(await enabledButton(await findCard('5,000 credits'), 'Buy'));
  const dialog = within(screen.getByRole('dialog', { name: '5,000 credits · ₩48,400' }));
  expect(billing.checkout).not.toHaveBeenCalled();
  await user.click(dialog.getByRole('button', { name: 'Confirm' }));

  expect(await screen.findByText('Billing updated. Check your subscription and balance.')).toBeTruthy();
  expect(billing.checkout).toHaveBeenCalledExactlyOnceWith({ kind: 'credit', productId: 2 });
  expect(billing.getSubscription).toHaveBeenCalledTimes(2);
});

it('changes the plan of a subscriber without a new payment', async () => {
  const { user, billing } = setUp();
  await user.click(screen.getByRole('button', { name: 'Annual' }));
  await user.click(await enabledButton(await findCard('Ultra'), 'Change plan'));
  expect(screen.getByRole('dialog', { name: 'Ultra · ₩2,482,920 · Annual' })).toBeTruthy();
  await user.click(screen.getByRole('button', { name: 'Confirm' }));
  expect(billing.changePlan).toHaveBeenCalledWith('ULTRA', 'ANNUAL');
});

it('waits for the browser until the person gives up', async () => {
  const payment = gate<boolean>();
  const { user, billing } = setUp({
    billing: { checkout: () => payment.passed, cancelCheckout: vi.fn(async () => payment.open(false)) },
  });
  const buy = await enabledButton(await findCard('1,000 credits'), 'Buy');
  await user.click(buy);
  await user.click(screen.getByRole('button', { name: 'Confirm' }));
  expect(buy.disabled).toBe(true);
  await user.click(screen.getByRole('button', { name: 'Stop waiting for authorization' }));
  expect(
    await screen.findByText('Authorization was canceled or timed out. No confirmation request was sent.'),
  ).toBeTruthy();
  expect(buy.disabled).toBe(false);
  expect(billing.cancelCheckout).toHaveBeenCalledTimes(1);
});

it('says why a payment failed and has the plan looked up again', async () => {
  const checkout = async () => {
    throw new Error('Payment result does not match the order.');
  };
  const { user, auth } = setUp({ billing: { checkout } });
  await user.click(await enabledButton(await findCard('1,000 credits'), 'Buy'));
  await user.click(screen.getByRole('button', { name: 'Confirm' }));
  expect((await screen.findByText(/^Could not confirm the change\./)).textContent).toMatch(
    / Payment result does not match the order\.$/,
  );
  expect(auth.invalidateBillingCache).toHaveBeenCalledTimes(1);
});

it('leaves the next account alone when a payment ends after its time', async () => {
  const payment = gate();
  const checkout = () => payment.passed.then(() => Promise.reject(new Error('Too late')));
  const { user, auth, unmount } = setUp({ billing: { checkout } });
  await user.click(await enabledButton(await findCard('1,000 credits'), 'Buy'));
  await user.click(screen.getByRole('button', { name: 'Confirm' }));
  unmount();
  SessionStore.getState().setAccount('cus_ben');
  payment.open();
  await new Promise((resolve) => setTimeout(resolve));
  expect(auth.invalidateBillingCache).not.toHaveBeenCalled();
});

it('ends the wait for a payment when it is left, unlike the subscription tab', async () => {
  const pricing = setUp();
  pricing.unmount();
  expect(pricing.billing.cancelCheckout).toHaveBeenCalledTimes(1);

  const management = setUp({ page: <SubscriptionManagement /> });
  await screen.findByText('Hana 5310-****');
  management.unmount();
  expect(management.billing.cancelCheckout).not.toHaveBeenCalled();
});

it('sells nothing while the subscription is unknown', async () => {
  const getSubscription = async () => {
    throw new Error('Unauthorized');
  };
  setUp({ billing: { getSubscription } });
  expect(await screen.findByText('Could not load subscription details.')).toBeTruthy();
  const offers = screen.getAllByRole<HTMLButtonElement>('button', { name: /^(Buy|Subscribe)$/ });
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
  setUp({ plugins: { list: async () => plugins } });
  const basic = await findCard('Basic');
  await basic.findByText('318 items');
  const values = ['Game art assets', 'Sprite sheets', 'Background music', '3D generation', 'Vibe Coding'].map(
    (label) => basic.getByText(label).nextSibling?.textContent,
  );
  expect(values).toEqual(['318 items', '—', '—', '1 item', '—']);
});
