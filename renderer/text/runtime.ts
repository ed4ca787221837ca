import i18next from 'i18next';
import { initReactI18next, useTranslation } from 'react-i18next';
import { normalizeLanguage, setCurrentLanguage, UI_LANGUAGES, type UiLanguage } from './language';
import { loadLanguage, textsIn } from './texts';

/** Settles when keyed texts can be read. Those of a language come with the first switch to it. */
export const i18nReady: Promise<void> = i18next
  .use(initReactI18next)
  .init({
    lng: 'en',
    fallbackLng: 'en',
    // Kept as they are, so that texts which are loaded later are found as well.
    resources: Object.fromEntries(UI_LANGUAGES.map((language) => [language, { translation: textsIn(language).keyed }])),
    // So that the first component that renders finds it ready.
    initAsync: false,
    nsSeparator: false,
    interpolation: { escapeValue: false },
  })
  .then(() => undefined);

function markPageLanguage(language: string): void {
  if (typeof document !== 'undefined') document.documentElement.lang = language;
}

i18next.on('languageChanged', (language) => {
  setCurrentLanguage(normalizeLanguage(language) ?? 'en');
  markPageLanguage(language);
});

let lastSwitch = 0;

/** Loads the language's texts, then shows every screen in it. Of several switches at once the last one counts. */
export async function switchUiLanguage(language: UiLanguage): Promise<void> {
  const thisSwitch = ++lastSwitch;
  await Promise.all([i18nReady, loadLanguage(language)]);
  if (thisSwitch !== lastSwitch) return;
  if (i18next.language === language) markPageLanguage(language);
  else await i18next.changeLanguage(language);
}

/** The language that the component is shown in; it renders again when the language changes. */
export function useUiLanguage(): UiLanguage {
  const { i18n } = useTranslation();
  return normalizeLanguage(i18n.resolvedLanguage ?? i18n.language) ?? 'en';
}

// Imported from here, the hook never runs before the catalogues are set up.
export { useTranslation };
