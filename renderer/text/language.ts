// The language of the interface that is current for code outside components.
import { normalizeLanguage, UI_LANGUAGES, type UiLanguage } from '../../shared/uiLanguage';

export { normalizeLanguage, UI_LANGUAGES, type UiLanguage };

export function pickSupportedLanguage(tags: readonly string[]): UiLanguage {
  for (const tag of tags) {
    const language = normalizeLanguage(tag);
    if (language) return language;
  }
  return 'en';
}

type LanguageListener = (language: UiLanguage) => void;

let currentLanguage: UiLanguage = 'en';
const listeners = new Set<LanguageListener>();

export function getCurrentLanguage(): UiLanguage {
  return currentLanguage;
}

export function setCurrentLanguage(language: UiLanguage): void {
  if (language === currentLanguage) return;
  currentLanguage = language;
  for (const listener of [...listeners]) listener(language);
}

/** Calls the listener on every change of language; the result ends the subscription. */
export function subscribeLanguage(listener: LanguageListener): () => void {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}
