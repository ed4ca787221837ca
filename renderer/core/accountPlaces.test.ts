// @vitest-environment node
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

it('keeps what can be read again for the places that were asked for last, and for busy ones', () => {
  const places = new AccountPlaces(
    (path: string) => path,
    (path) => ({ path }),
    { groupOf: (path) => path[0]!, most: 2, isBusy: (path) => path === 'b/busy' },
  );
  for (const path of ['a/1', 'a/2', 'b/1', 'b/busy', 'a/1', 'c/1']) places.at(path);
  expect(places.own().map(({ path }) => path)).toEqual(['a/2', 'b/busy', 'a/1', 'c/1']);
});
