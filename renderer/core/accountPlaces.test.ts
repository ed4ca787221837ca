import { expect, it } from 'vitest';
import { AccountPlaces } from './accountPlaces';
import { SessionStore } from './sessionStore';

it('keeps the work of each account apart, and gives it back to its own', () => {
  const places = new AccountPlaces(
    (folder: string) => folder,
    (folder, accountId) => ({ folder, accountId }),
  );
  SessionStore.getState().setAccount('mina');
  const own = places.at('a');
  expect(places.at('a')).toBe(own);
  expect(places.at('b')).not.toBe(own);
  SessionStore.getState().setAccount('theo');
  expect(places.own()).toEqual([]);
  expect(places.at('a')).toEqual({ folder: 'a', accountId: 'theo' });
  SessionStore.getState().setAccount('mina');
  expect(places.at('a')).toBe(own);
  places.forget(own);
  expect(places.own()).toEqual([{ folder: 'b', accountId: 'mina' }]);
});
