import { z } from 'zod';
import { UI_LANGUAGES } from './language';

const STORAGE_KEY = 'quorvel_app_prefs_v1';

const AppPreferences = z.object({
  language: z.enum(UI_LANGUAGES),
  // Without a source the stored language counts as the user's choice.
  languageSource: z.enum(['system', 'manual']).default('manual'),
});

export type AppPreferences = z.infer<typeof AppPreferences>;

const browserStorage = (): Storage | undefined => globalThis.localStorage;

export function loadAppPreferences(): AppPreferences {
  try {
    return AppPreferences.parse(JSON.parse(browserStorage()?.getItem(STORAGE_KEY) ?? ''));
  } catch {
    return { language: 'en', languageSource: 'system' };
  }
}

export function saveAppPreferences({ language, languageSource }: AppPreferences): void {
  browserStorage()?.setItem(STORAGE_KEY, JSON.stringify({ language, languageSource }));
}
