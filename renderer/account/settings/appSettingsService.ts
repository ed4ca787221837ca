import { type AppPreferences, loadAppPreferences, saveAppPreferences, type UiLanguage } from '../../text';

declare module '../../core/services' {
  interface AppServices {
    appSettings: Pick<AppSettingsService, keyof AppSettingsService>;
  }
}

const STORAGE_QUOTA_BYTES = 10 * 1024 ** 3;

/** What the settings need of the store of local assets. */
interface VaultStorage {
  getStorageSummary(): Promise<{
    cachePath: string;
    usedBytes: number;
    assetCount: number;
    librarySourceCount: number;
  }>;
}

interface StorageUsage {
  cachePath: string;
  usedBytes: number;
  quotaBytes: number;
  vaultAssetCount: number;
  libraryPackageCount: number;
}

/** The preferences that belong to this computer, whoever is signed in. */
export class AppSettingsService {
  private preferences = loadAppPreferences();

  constructor(private readonly vault: VaultStorage) {}

  async getPreferences(): Promise<AppPreferences> {
    return { ...this.preferences };
  }

  /** A language that is given counts as the person's choice from then on. */
  async updatePreferences(changes: Partial<AppPreferences>): Promise<AppPreferences> {
    const next = { ...this.preferences, ...changes, ...(changes.language && { languageSource: 'manual' as const }) };
    saveAppPreferences(next);
    this.preferences = next;
    return { ...next };
  }

  /** Notes the system's language while nobody has chosen one; it isn't stored. */
  async setSystemLanguage(language: UiLanguage): Promise<void> {
    if (this.preferences.languageSource === 'system') this.preferences = { language, languageSource: 'system' };
  }

  async getStorageUsage(): Promise<StorageUsage> {
    const { cachePath, usedBytes, assetCount, librarySourceCount } = await this.vault.getStorageSummary();
    return {
      cachePath,
      usedBytes,
      quotaBytes: STORAGE_QUOTA_BYTES,
      vaultAssetCount: assetCount,
      libraryPackageCount: librarySourceCount,
    };
  }
}
