import { create, type StateCreator, type StoreApi, type UseBoundStore } from 'zustand';
import { keepWindowOpenWhile } from './guards/unsavedDrafts';
import { SessionStore } from './sessionStore';

/**
 * A store that holds one account's state, and is reset for the next account. Every store that carries something from
 * screen to screen is made with it. What was begun before signing in goes on after it.
 */
export function createAccountStore<State extends object>(
  initialize: StateCreator<State>,
): UseBoundStore<StoreApi<State>> {
  return followingAccount(initialize, null);
}

/**
 * The same for what people type and save later. It waits for its account, whose session can end by itself, and whoever
 * closes the window is asked first while `isUnsaved`.
 */
export function createDraftStore<State extends object>(
  initialize: StateCreator<State>,
  isUnsaved: (state: State) => boolean,
): UseBoundStore<StoreApi<State>> {
  const store = followingAccount(initialize, new Map());
  keepWindowOpenWhile(() => isUnsaved(store.getState()));
  return store;
}

function followingAccount<State extends object>(
  initialize: StateCreator<State>,
  /** The states of accounts that may come back; null where they aren't kept. */
  left: Map<string, State> | null,
): UseBoundStore<StoreApi<State>> {
  const store = create<State>()(initialize);
  SessionStore.subscribe((next, previous) => {
    if (next.sessionEpoch === previous.sessionEpoch) return;
    if (previous.accountId !== null) {
      left?.set(previous.accountId, store.getState());
      store.setState(store.getInitialState(), true);
    }
    const own = next.accountId === null ? undefined : left?.get(next.accountId);
    if (own && store.getState() === store.getInitialState()) store.setState(own, true);
  });
  return store;
}
