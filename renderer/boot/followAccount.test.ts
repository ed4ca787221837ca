import { afterEach, expect, it, vi } from 'vitest';
import { CreditBalanceStore } from '../account/credits/creditBalanceStore';
import type { AppServices } from '../core/services';
import { SessionStore } from '../core/sessionStore';
import { PluginStartStore } from '../projects/model/dialogStores';
import { switchUiLanguage } from '../text';
import { followAccount } from './followAccount';

afterEach(() => switchUiLanguage('en'));

it('speaks the language of the last account only, and hands nothing of one account to the next', async () => {
  const answers: Record<string, () => void> = {};
  const getSession = () => {
    const { accountId } = SessionStore.getState();
    return new Promise((resolve) => {
      answers[`${accountId}`] = () => resolve({ preferredLocale: accountId === 'ana' ? 'fr-FR' : 'ko-KR' });
    });
  };
  const appSettings = { getPreferences: async () => ({ language: 'en', languageSource: 'manual' }) };
  followAccount({ auth: { getSession }, appSettings } as unknown as AppServices);
  const { setAccount } = SessionStore.getState();

  PluginStartStore.getState().open('image.artwork');
  setAccount('ana');
  expect(PluginStartStore.getState().isOpen).toBe(true);
  CreditBalanceStore.getState().setError('Offline');
  setAccount('ben');
  expect(PluginStartStore.getState().isOpen).toBe(false);
  expect(CreditBalanceStore.getState().errorMessage).toBeNull();

  answers.ben?.();
  await vi.waitFor(() => expect(document.documentElement.lang).toBe('ko'));
  answers.ana?.();
  await new Promise((resolve) => setTimeout(resolve));
  expect(document.documentElement.lang).toBe('ko');

  setAccount(null);
  await vi.waitFor(() => expect(document.documentElement.lang).toBe('en'));
});
