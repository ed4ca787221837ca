import { expect, it } from 'vitest';
import { createAccountStore } from './createAccountStore';
import { SessionStore } from './sessionStore';

it('keeps what was begun before signing in, and nothing from one account to the next', () => {
  const store = createAccountStore<{ draft: string; note?: string }>(() => ({ draft: '' }));
  const { setAccount } = SessionStore.getState();

  store.setState({ draft: 'begun signed out' });
  setAccount('mina');
  expect(store.getState().draft).toBe('begun signed out');

  store.setState({ draft: 'of Mina', note: 'hers' });
  SessionStore.getState().bump();
  expect(store.getState().draft).toBe('of Mina');
  setAccount('jun');
  expect(store.getState()).toEqual({ draft: '' });
});
