import i18next from 'i18next';
import { initReactI18next, useTranslation } from 'react-i18next';
import { catalogs } from './catalogs';
import { normalizeLanguage, setCurrentLanguage, UI_LANGUAGES, type UiLanguage } from './language';

/** Settles when the catalogues are ready. */
export const i18nReady: Promise<void> = i18next
  .use(initReactI18next)
  .init({
    lng: 'en',
    fallbackLng: 'en',
    resources: Object.fromEntries(
      UI_LANGUAGES.map((language) => [
        language,
        {
          get translation() {
            return catalogs[language];
          },
        },
      ]),
    ),
    // All texts are in memory, so the first component that renders finds them there.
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

export async function switchUiLanguage(language: UiLanguage): Promise<void> {
  await i18nReady;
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
