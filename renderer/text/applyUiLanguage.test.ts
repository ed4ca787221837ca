import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { applyUiLanguage, preferredSystemLanguages } from './applyUiLanguage';
import { getCurrentLanguage, subscribeLanguage } from './language';
import { type AppPreferences, loadAppPreferences, saveAppPreferences } from './preferences';
import { switchUiLanguage } from './runtime';

beforeEach(() => localStorage.clear());
afterEach(() => switchUiLanguage('en'));

describe('stored preferences', () => {
  it.each<[string | null, AppPreferences]>([
    [null, { language: 'en', languageSource: 'system' }],
    ['not JSON', { language: 'en', languageSource: 'system' }],
    ['{"language":"ja","languageSource":"manual"}', { language: 'en', languageSource: 'system' }],
    ['{"language":"ko"}', { language: 'ko', languageSource: 'manual' }],
  ])('reads %j', (stored, preferences) => {
    if (stored !== null) localStorage.setItem('quorvel_app_prefs_v1', stored);
    expect(loadAppPreferences()).toEqual(preferences);
  });

  it('stores the two fields as they are documented', () => {
    saveAppPreferences({ language: 'ko', languageSource: 'manual' });
    expect(localStorage.getItem('quorvel_app_prefs_v1')).toBe('{"language":"ko","languageSource":"manual"}');
  });
});

describe('choice of the language', () => {
  const settings = (preferences: AppPreferences) => ({ getPreferences: () => preferences, setSystemLanguage: vi.fn() });
  const manualFrench = settings({ language: 'fr-FR', languageSource: 'manual' });
  const system = async () => ['fr_CA', 'ko'];

  it('prefers the account to the device, and falls back to English for a foreign account locale', async () => {
    await applyUiLanguage(manualFrench, system, { preferredLocale: 'ko-KR' });
    expect(document.documentElement.lang).toBe('ko');
    await applyUiLanguage(manualFrench, system, { preferredLocale: 'de-DE' });
    expect(getCurrentLanguage()).toBe('en');
    await applyUiLanguage(manualFrench, system);
    expect(getCurrentLanguage()).toBe('fr-FR');
  });

  it('follows the system without a choice of the user, and when the stored one cannot be read', async () => {
    const unset = settings({ language: 'en', languageSource: 'system' });
    await applyUiLanguage(unset, system);
    expect(document.documentElement.lang).toBe('fr-CA');
    expect(unset.setSystemLanguage).toHaveBeenCalledWith('fr-CA');

    const broken = { getPreferences: () => Promise.reject(new Error('unreadable')) };
    await applyUiLanguage(broken, async () => ['ko']);
    expect(getCurrentLanguage()).toBe('ko');
    await applyUiLanguage(broken, () => Promise.reject(new Error('no answer')));
    expect(getCurrentLanguage()).toBe('en');
  });

  it('leaves the language alone once a later account change has taken over', async () => {
    await applyUiLanguage(manualFrench, system, { preferredLocale: 'ko', isCurrent: () => false });
    expect(getCurrentLanguage()).toBe('en');
  });

  it('only marks the page when the language is the current one', async () => {
    const listener = vi.fn();
    const unsubscribe = subscribeLanguage(listener);
    document.documentElement.lang = '';
    await switchUiLanguage('en');
    unsubscribe();
    expect(document.documentElement.lang).toBe('en');
    expect(listener).not.toHaveBeenCalled();
  });
});

it('asks the host for the system language first', async () => {
  expect(await preferredSystemLanguages(async () => 'zh-TW')).toEqual(['zh-TW']);
  expect(await preferredSystemLanguages(async () => '')).toEqual(navigator.languages);
  expect(await preferredSystemLanguages(() => Promise.reject(new Error('no host')))).toEqual(navigator.languages);
});
