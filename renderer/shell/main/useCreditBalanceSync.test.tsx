import { act, renderHook } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { CreditBalanceStore } from '../../account/credits/creditBalanceStore';
import type { CreditBalance } from '../../account/credits/creditService';
import { useCreditBalance, useSubscriptionOverview } from '../../account/pages/accountQueries';
import { type AppServices, ServicesProvider } from '../../core/services';
import { SessionStore } from '../../core/sessionStore';
import { gate } from '../../core/testing/gate';
import { historyBindingsStore } from '../../plugins/historyBindingsStore';
import { useCreditBalanceSync } from './useCreditBalanceSync';

it('reads the balance after everything that may change it, and believes the last answer only', async () => {
  const answers = [gate<CreditBalance>(), gate<CreditBalance>(), gate<CreditBalance>()];
  let asked = 0;
  const getBalance = async () => {
    const answer = answers[asked++];
    if (!answer) throw new Error('Offline');
    return answer.passed;
  };
  const answer = (index: number, available_credits: number) =>
    act(async () => answers[index]?.open({ available_credits } as CreditBalance));
  const shown = () => CreditBalanceStore.getState().getDisplayBalance();
  const getSubscriptionOverview = vi.fn(async () => null);
  const syncAndShow = () => {
    useCreditBalanceSync(true);
    useSubscriptionOverview();
    return useCreditBalance(false).data?.available_credits;
  };
  const { result: onScreens } = renderHook(syncAndShow, {
    wrapper: (props) => (
      <ServicesProvider
        services={{ credits: { getBalance }, auth: { getSubscriptionOverview } } as unknown as AppServices}
        {...props}
      />
    ),
  });

  act(() => historyBindingsStore.getState().invalidate(7));
  act(() => SessionStore.getState().bump());
  expect(asked).toBe(3);
  await answer(2, 30);
  await answer(0, 10);
  expect(shown()).toBe(30);
  await vi.waitFor(() => expect(onScreens.current).toBe(30));
  // The overview has the parts of the balance.
  expect(getSubscriptionOverview).toHaveBeenCalledTimes(2);

  await act(async () => historyBindingsStore.getState().invalidate());
  expect(CreditBalanceStore.getState()).toMatchObject({ syncPhase: 'error', errorMessage: 'Offline' });
  expect([shown(), onScreens.current]).toEqual([30, 30]);
});
