import { afterEach, expect, it, vi } from 'vitest';
import { AppSettingsService } from './appSettingsService';

const vault = {
  getStorageSummary: async () => ({ cachePath: '~/cache', usedBytes: 5, assetCount: 2, librarySourceCount: 1 }),
};

afterEach(() => localStorage.clear());

it('follows the system until somebody chooses a language', async () => {
  const settings = new AppSettingsService(vault);
  await settings.setSystemLanguage('ko');
  expect(await settings.getPreferences()).toEqual({ language: 'ko', languageSource: 'system' });
  expect(await new AppSettingsService(vault).getPreferences()).toMatchObject({ language: 'en' });

  expect(await settings.updatePreferences({ languageSource: 'system' })).toMatchObject({ languageSource: 'system' });
  const chosen = { language: 'ko', languageSource: 'manual' };
  expect(await settings.updatePreferences({ language: 'ko' })).toEqual(chosen);
  await settings.setSystemLanguage('fr-FR');
  expect(await settings.getPreferences()).toEqual(chosen);
  expect(await new AppSettingsService(vault).getPreferences()).toEqual(chosen);
});

it('keeps the preferences that could be stored', async () => {
  const settings = new AppSettingsService(vault);
  const full = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new Error('Full');
  });
  await expect(settings.updatePreferences({ language: 'ko' })).rejects.toThrow('Full');
  full.mockRestore();
  expect(await settings.getPreferences()).toMatchObject({ language: 'en' });
});

it('tells how much room the local assets take', async () => {
  expect(await new AppSettingsService(vault).getStorageUsage()).toEqual({
    cachePath: '~/cache',
    usedBytes: 5,
    quotaBytes: 10_737_418_240,
    vaultAssetCount: 2,
    libraryPackageCount: 1,
  });
});
