import { useCallback, useSyncExternalStore } from 'react';
import { getCurrentLanguage, setCurrentLanguage, subscribeLanguage, type UiLanguage } from './language';
import { loadLanguage } from './texts';
import { type TextValues, translateKey } from './translateKey';

let lastSwitch = 0;

/** Loads the language's texts, then shows every screen in it. Of several switches at once the last one counts. */
export async function switchUiLanguage(language: UiLanguage): Promise<void> {
  const thisSwitch = ++lastSwitch;
  await loadLanguage(language);
  if (thisSwitch !== lastSwitch) return;
  document.documentElement.lang = language;
  setCurrentLanguage(language);
}

/** The language that the component is shown in; it renders again when the language changes. */
export function useUiLanguage(): UiLanguage {
  return useSyncExternalStore(subscribeLanguage, getCurrentLanguage);
}

/** The texts behind keys, in the language that the component is shown in. */
export function useTranslation() {
  const language = useUiLanguage();
  const t = useCallback((key: string, values?: TextValues) => translateKey(key, language, values), [language]);
  return { t };
}
