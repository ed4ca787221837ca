/** The languages of the interface, and the one that is current for code outside components. */

export const UI_LANGUAGES = ['en', 'ko', 'fr-FR', 'fr-CA'] as const;

export type UiLanguage = (typeof UI_LANGUAGES)[number];

/** Maps any locale text ("ko_KR", "EN-gb") to a language of the interface, if there is one for it. */
export function normalizeLanguage(value: unknown): UiLanguage | undefined {
  if (typeof value !== 'string') return undefined;
  const tag = value.trim().replaceAll('_', '-').toLowerCase();
  switch (tag.split('-', 1)[0]) {
    case 'ko':
      return 'ko';
    case 'en':
      return 'en';
    case 'fr':
      return tag === 'fr-ca' ? 'fr-CA' : 'fr-FR';
    default:
      return undefined;
  }
}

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
  return () => {
    listeners.delete(listener);
  };
}
