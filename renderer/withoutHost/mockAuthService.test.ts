/*
 * Checks the mock account through its public methods, with sessionStorage carrying the state from
 * one service to the next as a reload would.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { MockAuthService } from './mockAuthService';

const KEY = 'quorvel_mock_auth_v1';
afterEach(() => sessionStorage.clear());

// The first name is exactly 16 characters long and stays whole, the second is cut to 16, and the
// third has nothing before the @.
it.each([
  ['john.doe-smith_x@example.com', 'JOHN DOE SMITH X'],
  ['a.very.long.name.indeed@example.com', 'A VERY LONG NAME'],
  ['@example.com', 'USER'],
])('names %s %s', async (email, displayName) => {
  expect(await new MockAuthService().signInWithEmail(email, 'x')).toMatchObject({ displayName });
});

it('keeps the account for as long as the page', async () => {
  const heard = vi.fn();
  const changed = vi.fn();
  const auth = new MockAuthService(changed, heard);
  // The constructor reports the session at once, here null as nothing is stored.
  expect(heard.mock.calls).toEqual([[null]]);
  await expect(auth.updateDisplayName('Ana')).rejects.toThrow('Sign in required.');
  const session = await auth.signInWithEmail(' ana@example.com ', 'x');
  expect(heard).toHaveBeenLastCalledWith(session);
  await auth.updateNotificationPreferences({ newsletter: true, announcements: false });
  expect(await auth.updateDisplayName(' Ana B ')).toMatchObject({ displayName: 'Ana B', credits: 15938, plan: 'free' });
  // Once for the sign-in and once for the new name; saving notification preferences does not call
  // it.
  expect(changed).toHaveBeenCalledTimes(2);

  const reloaded = new MockAuthService();
  expect(await reloaded.getSession()).toEqual({ ...session, displayName: 'Ana B' });
  expect(await reloaded.getNotificationPreferences()).toEqual({ newsletter: true, announcements: false });
  expect(await reloaded.listCreditUsage()).toHaveLength(4);
  await reloaded.signOut();
  expect(sessionStorage.getItem(KEY)).toBeNull();
  expect(await reloaded.getAccountProfile()).toBeNull();
});

// The first is broken JSON; the second parses but lacks credits and notifications, so the schema
// refuses it.
it.each(['{', '{"session":{"userId":"u","displayName":"A","accessToken":"t"},"displayName":"A"}'])(
  'counts as signed out with the stored state %s',
  async (stored) => {
    sessionStorage.setItem(KEY, stored);
    expect(await new MockAuthService().isAuthenticated()).toBe(false);
  },
);
