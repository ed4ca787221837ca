/*
 * Keeps an account's credit balance, its recent transactions and the state of their syncing, and
 * works out what can still be spent. Spending is not taken off the stored balance but added up
 * beside it, and the displayed balance is the difference. The next balance that is set replaces
 * the old one and clears that sum, so the same spending isn't subtracted twice.
 */
import { createAccountStore } from '../../core/createAccountStore';
import type { CreditBalance, CreditTransaction } from './creditService';

const MOST_TRANSACTIONS = 50;

interface CreditBalanceData {
  syncPhase: 'idle' | 'syncing' | 'ready' | 'error';
  balance: CreditBalance | null;
  /** The newest first. */
  recentTransactions: CreditTransaction[];
  errorMessage: string | null;
  /** Spent here, but not yet missing in the balance. */
  pendingDeduction: number;
}

interface CreditBalanceState extends CreditBalanceData {
  setSyncing(): void;
  setBalance(balance: CreditBalance): void;
  setTransactions(transactions: CreditTransaction[]): void;
  prependTransaction(transaction: CreditTransaction): void;
  /** The last balance stays. */
  setError(message: string): void;
  reset(): void;
  applyOptimisticDeduction(credits: number): void;
  clearOptimisticDeduction(): void;
  getDisplayBalance(): number;
  canAfford(cost: number): boolean;
}

const initial: CreditBalanceData = {
  syncPhase: 'idle',
  balance: null,
  recentTransactions: [],
  errorMessage: null,
  pendingDeduction: 0,
};

/** The signed-in account's credits, kept in step with the service by the signed-in area. */
export const CreditBalanceStore = createAccountStore<CreditBalanceState>((set, get) => ({
  ...initial,
  setSyncing: () => set({ syncPhase: 'syncing', errorMessage: null }),
  setBalance: (balance) => set({ balance, syncPhase: 'ready', errorMessage: null, pendingDeduction: 0 }),
  setTransactions: (recentTransactions) => set({ recentTransactions }),
  // Only this path cuts the list, dropping the oldest; `setTransactions` stores what it is given
  // at any length.
  prependTransaction: (transaction) =>
    set(({ recentTransactions }) => ({
      recentTransactions: [transaction, ...recentTransactions].slice(0, MOST_TRANSACTIONS),
    })),
  setError: (errorMessage) => set({ syncPhase: 'error', errorMessage }),
  reset: () => set(initial),
  // Adds to what is already pending, so deductions of 3 and then 4 leave 7.
  applyOptimisticDeduction: (credits) =>
    set(({ pendingDeduction }) => ({ pendingDeduction: pendingDeduction + credits })),
  clearOptimisticDeduction: () => set({ pendingDeduction: 0 }),
  // No balance yet counts as 0, and a deduction larger than the balance shows 0 instead of a
  // negative number.
  getDisplayBalance: () => {
    const { balance, pendingDeduction } = get();
    return Math.max(0, (balance?.available_credits ?? 0) - pendingDeduction);
  },
  canAfford: (cost) => get().getDisplayBalance() >= cost,
}));
