import { normalizeLanguage, pickSupportedLanguage, type UiLanguage } from './language';
import type { AppPreferences } from './preferences';
import { switchUiLanguage } from './runtime';

/** What the choice of language needs of the settings service. */
interface LanguageSettings {
  getPreferences(): AppPreferences | Promise<AppPreferences>;
  setSystemLanguage?(language: UiLanguage): void | Promise<void>;
}

interface ApplyLanguageOptions {
  /** The signed-in account's locale: it wins over everything stored on the device. */
  preferredLocale?: string;
  /** False once a later change of account has made this call stale. */
  isCurrent?: () => boolean;
}

/**
 * The languages of the system, most preferred first. `readHostLocale` asks the host; without it, or without an answer,
 * the browser's list counts.
 */
export async function preferredSystemLanguages(
  readHostLocale?: () => Promise<string | undefined>,
): Promise<readonly string[]> {
  try {
    const locale = await readHostLocale?.();
    if (locale) return [locale];
  } catch {
    // Fallback: the browser's own list.
  }
  return typeof navigator === 'undefined' ? [] : navigator.languages;
}

/** Chooses the language by the account, the user's stored choice or the system, in this order, and switches to it. */
export async function applyUiLanguage(
  settings: LanguageSettings,
  systemLanguages: () => Promise<readonly string[]>,
  { preferredLocale, isCurrent }: ApplyLanguageOptions = {},
): Promise<void> {
  const apply = async (language: UiLanguage) => {
    if (isCurrent?.() !== false) await switchUiLanguage(language);
  };

  if (preferredLocale) return apply(normalizeLanguage(preferredLocale) ?? 'en');

  try {
    const { language, languageSource } = await settings.getPreferences();
    if (languageSource !== 'system') return await apply(language);
  } catch {
    // Fallback: the system language.
  }

  const language = await systemLanguages().then(pickSupportedLanguage, () => 'en' as const);
  try {
    await settings.setSystemLanguage?.(language);
  } catch {
    // Only a note for the settings screen.
  }
  await apply(language);
}
