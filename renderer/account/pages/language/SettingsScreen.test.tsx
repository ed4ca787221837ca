/*
 * Drives the language selector on the rendered settings screen, with the account's API, the
 * sign-in state and the app settings stubbed. The tests follow a change through its steps, from
 * the account to the interface to the stored setting, and check which language remains when a step
 * fails. The interface language outlives a test, so it is set back to English after each one.
 */
import { act, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { SessionStore } from '../../../core/sessionStore';
import { gate } from '../../../core/testing/gate';
import { getCurrentLanguage, switchUiLanguage } from '../../../text';
import { renderAccountPage } from '../testing/renderAccountPage';
import { SettingsScreen } from './SettingsScreen';

/**
 * Holds both `fr` and `fr-CA`, of which the selector is expected to offer only the latter.
 */
const items = ['en-US', 'ko-KR', 'fr', 'fr-CA'].map((code, sortOrder) => ({
  code,
  displayName: `Name of ${code}`,
  isActive: true,
  isDefault: false,
  sortOrder,
}));

afterEach(() => act(() => switchUiLanguage('en')));

function setUp({ signedIn = true, patch = vi.fn(async (): Promise<unknown> => ({ preferredLocale: 'ko-KR' })) } = {}) {
  const get = vi.fn(async (): Promise<unknown> => ({ items }));
  const updatePreferences = vi.fn();
  const view = renderAccountPage(<SettingsScreen />, {
    auth: { isAuthenticated: async () => signedIn },
    apiClient: { get, patch } as never,
    appSettings: { updatePreferences },
  });
  const chooseKorean = async () => {
    // The selector stays disabled until the catalogue has arrived, so a click before that would
    // open nothing.
    await vi.waitFor(() => expect(screen.getByRole<HTMLButtonElement>('combobox').disabled).toBe(false));
    await view.user.click(screen.getByRole('combobox'));
    const offered = screen.getAllByRole('option').map((option) => option.textContent);
    await view.user.click(screen.getByRole('option', { name: 'Name of ko-KR' }));
    return offered;
  };
  return { ...view, get, patch, updatePreferences, chooseKorean };
}

it('tells the account first, then switches and stores', async () => {
  // Keeps the account's answer open, so that the moment between the request and the switch can be
  // looked at.
  const answered = gate<unknown>();
  const patch = vi.fn(() => answered.passed);
  const { chooseKorean, updatePreferences } = setUp({ patch });
  expect(await chooseKorean()).toEqual(['Name of en-US', 'Name of ko-KR', 'Name of fr-CA']);
  // The account gets the catalogue's code `ko-KR`, while the app settings further down get the
  // interface's `ko`.
  expect(patch).toHaveBeenCalledWith('/members/locale', { preferredLocale: 'ko-KR' }, expect.anything());
  // Still English, because the interface may not switch before the account has accepted.
  expect(getCurrentLanguage()).toBe('en');
  await act(async () => answered.open({ preferredLocale: 'ko-KR' }));
  expect(await screen.findByRole('heading', { name: '설정' })).toBeTruthy();
  expect(updatePreferences).toHaveBeenCalledWith({ language: 'ko' });
});

it('asks no account when nobody is signed in', async () => {
  const { chooseKorean, patch, updatePreferences } = setUp({ signedIn: false });
  await chooseKorean();
  await vi.waitFor(() => expect(updatePreferences).toHaveBeenCalledWith({ language: 'ko' }));
  expect(patch).not.toHaveBeenCalled();
});

it('stays with the language when the account refuses the change', async () => {
  const patch = vi.fn(() => Promise.reject(new Error('HTTP 500')));
  const { chooseKorean, updatePreferences } = setUp({ patch });
  await chooseKorean();
  expect((await screen.findByRole('alert')).textContent).toBe('Could not update the language. Please try again.');
  expect(getCurrentLanguage()).toBe('en');
  // The refusal comes before anything local has changed, so nothing may be stored either.
  expect(updatePreferences).not.toHaveBeenCalled();
});

it('goes back after a failure, but never over the language of another account', async () => {
  const { chooseKorean, updatePreferences } = setUp();
  // By now the account has accepted and the interface has switched, so the English found below is
  // the result of switching back.
  updatePreferences.mockRejectedValueOnce(new Error('Storage is full'));
  await chooseKorean();
  await screen.findByRole('alert');
  expect(getCurrentLanguage()).toBe('en');

  // Plays another account signing in while the setting is being stored, and bringing French with
  // it. The failure that follows belongs to the former session and must leave that French in
  // place.
  updatePreferences.mockImplementationOnce(async () => {
    SessionStore.getState().setAccount('cus_ben');
    await switchUiLanguage('fr-CA');
    throw new Error('Storage is full');
  });
  await chooseKorean();
  await vi.waitFor(() => expect(updatePreferences).toHaveBeenCalledTimes(2));
  // Lets the screen finish handling the failure; without it, a wrong switch back could come after
  // the check.
  await act(async () => {});
  expect(getCurrentLanguage()).toBe('fr-CA');
});

it('reads the languages again after a failure', async () => {
  const { user, get } = setUp();
  get.mockReset();
  // One read fails and the later ones succeed, so the press on Retry is what makes the selector
  // usable.
  get.mockRejectedValueOnce(new Error('Offline')).mockResolvedValue({ items });
  SessionStore.getState().setAccount('cus_ben');
  await user.click(await screen.findByRole('button', { name: 'Retry' }));
  await vi.waitFor(() => expect(screen.getByRole<HTMLButtonElement>('combobox').disabled).toBe(false));
  expect(screen.queryByRole('alert')).toBeNull();
});
