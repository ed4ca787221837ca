// @vitest-environment node
import { expect, it } from 'vitest';
import { createAccountStore, createDraftStore } from './createAccountStore';
import { hasUnsavedDrafts } from './guards/unsavedDrafts';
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

it('keeps drafts for the account whose session has ended, and the window open for them', () => {
  const { setAccount } = SessionStore.getState();
  setAccount('mina');
  const store = createDraftStore(
    () => ({ text: '' }),
    ({ text }) => text !== '',
  );
  expect(hasUnsavedDrafts()).toBe(false);
  store.setState({ text: 'of Mina' });
  expect(hasUnsavedDrafts()).toBe(true);

  setAccount(null);
  expect(store.getState().text).toBe('');
  setAccount('jun');
  expect([store.getState().text, hasUnsavedDrafts()]).toEqual(['', false]);
  setAccount('mina');
  expect(store.getState().text).toBe('of Mina');
});
