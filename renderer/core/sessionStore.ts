import { create } from 'zustand';

interface SessionState {
  /** Raised whenever the state of the sign-in must be read again. */
  revision: number;
  /** The signed-in account's user id. */
  accountId: string | null;
  /** Another id of the same account; what an earlier run has kept may lie under it. */
  otherId: string | null;
  /** Raised whenever the account changes; what must not outlive an account is keyed by it or compared with it. */
  sessionEpoch: number;
  setAccount(accountId: string | null, otherId?: string | null): void;
  bump(): void;
}

export const SessionStore = create<SessionState>()((set) => ({
  revision: 0,
  accountId: null,
  otherId: null,
  sessionEpoch: 0,
  setAccount: (accountId, otherId = null) =>
    set((state) => {
      if (state.accountId !== accountId) return { accountId, otherId, sessionEpoch: state.sessionEpoch + 1 };
      return state.otherId === otherId ? state : { otherId };
    }),
  bump: () => set((state) => ({ revision: state.revision + 1 })),
}));

/** The id by which an account goes now. Whatever is kept for an account is looked for by it. */
export function presentAccountId<Id extends string | null | undefined>(id: Id): Id | string | null {
  const { accountId, otherId } = SessionStore.getState();
  return id != null && id === otherId ? accountId : id;
}

/** Whether this account is the one that is signed in. */
export const isSignedIn = (id: string | null | undefined): boolean =>
  id != null && presentAccountId(id) === SessionStore.getState().accountId;
