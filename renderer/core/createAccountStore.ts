import { create, type StateCreator, type StoreApi, type UseBoundStore } from 'zustand';
import { SessionStore } from './sessionStore';

/**
 * A store that holds one account's things: it is as new for the next account. Every store that carries something from
 * screen to screen is made with it. What was begun before signing in goes on after it.
 */
export function createAccountStore<State extends object>(
  initialize: StateCreator<State>,
): UseBoundStore<StoreApi<State>> {
  const store = create<State>()(initialize);
  SessionStore.subscribe((next, previous) => {
    if (next.sessionEpoch !== previous.sessionEpoch && previous.accountId !== null) {
      store.setState(store.getInitialState(), true);
    }
  });
  return store;
}
