/** The languages of the interface; the few texts that the host shows by itself have the same. */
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
