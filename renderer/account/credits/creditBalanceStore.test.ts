// @vitest-environment node
import { afterEach, expect, it } from 'vitest';
import { CreditBalanceStore } from './creditBalanceStore';
import type { CreditBalance, CreditTransaction } from './creditService';

const store = CreditBalanceStore.getState;
// The tests share one store, so a balance or deduction left behind would reach the next test.
afterEach(() => store().reset());

it('shows what is left after what was just spent', () => {
  expect(store().getDisplayBalance()).toBe(0);
  store().setBalance({ available_credits: 10 } as CreditBalance);
  store().applyOptimisticDeduction(15);
  // 10 - 15 is shown as 0, not -5, so something free can still be afforded but a cost of 1 can't.
  expect([store().getDisplayBalance(), store().canAfford(0), store().canAfford(1)]).toEqual([0, true, false]);
  store().setError('Offline');
  expect(store()).toMatchObject({ syncPhase: 'error', errorMessage: 'Offline', balance: { available_credits: 10 } });
  // The new balance drops the pending 15; were it kept, 8 would be shown as 0.
  store().setBalance({ available_credits: 8 } as CreditBalance);
  expect(store()).toMatchObject({ syncPhase: 'ready', errorMessage: null, pendingDeduction: 0 });
  expect(store().getDisplayBalance()).toBe(8);
});

it('keeps the newest fifty transactions', () => {
  const transaction = (id: number) => ({ transaction_id: String(id) }) as CreditTransaction;
  store().setTransactions(Array.from({ length: 50 }, (_, id) => transaction(id)));
  store().prependTransaction(transaction(50));
  expect(store().recentTransactions).toHaveLength(50);
  expect(store().recentTransactions[0]?.transaction_id).toBe('50');
  // The ids 0 to 49 fill the list; putting 50 in front pushes out 49 at the end and leaves 48
  // last.
  expect(store().recentTransactions.at(-1)?.transaction_id).toBe('48');
});
