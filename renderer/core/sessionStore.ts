import { create } from 'zustand';

interface SessionState {
  /** Raised whenever the state of the sign-in must be read again. */
  revision: number;
  /** The signed-in account's user id. */
  accountId: string | null;
  /** Raised whenever the account changes; what must not outlive an account is keyed by it or compared with it. */
  sessionEpoch: number;
  setAccount(accountId: string | null): void;
  bump(): void;
}

export const SessionStore = create<SessionState>()((set) => ({
  revision: 0,
  accountId: null,
  sessionEpoch: 0,
  setAccount: (accountId) =>
    set((state) => (state.accountId === accountId ? state : { accountId, sessionEpoch: state.sessionEpoch + 1 })),
  bump: () => set((state) => ({ revision: state.revision + 1 })),
}));
