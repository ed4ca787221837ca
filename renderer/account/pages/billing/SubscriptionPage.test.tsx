import { screen } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { renderAccountPage } from '../testing/renderAccountPage';
import { SubscriptionPage } from './SubscriptionPage';

it('shows the plan once all of the subscription is loaded, and until then that it could not be', async () => {
  const overview = { planType: 'PRO', status: 'ACTIVE', currentPeriodEnd: null };
  const balances = { monthlyCredit: 9500, subscriptionBalance: 1, permanentBalance: 2 };
  const getSubscription = vi.fn().mockRejectedValue(new Error('Offline'));
  const { user } = renderAccountPage(<SubscriptionPage />, {
    auth: { getSubscriptionOverview: async () => ({ ...overview, ...balances }) },
    billing: {
      getSubscription,
      listPaymentOrders: async () => ({ items: [], hasNext: false, nextCursor: null }),
      dismissOutcome: () => {},
    },
  });
  const failure = 'Could not load subscription details.';
  await screen.findByText(failure, {}, { timeout: 5000 }); // after another try
  expect(screen.queryByText('PRO')).toBeNull();

  getSubscription.mockResolvedValue({ planType: 'PRO', cardCompany: 'Hana', cardNumber: '5310-****' });
  const [retry] = screen.getAllByRole('button', { name: 'Retry' });
  await user.click(retry!);
  await screen.findByText('Hana 5310-****');
  await screen.findByText('PRO');
  expect(screen.queryByText(failure)).toBeNull();
});
