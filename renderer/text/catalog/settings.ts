/*
 * Texts for the application's settings, at present the choice of language and the outcome of
 * saving it.
 */
import type { TextRows } from './rows';

/**
 * In activeLanguage the space before the colon stays in Canadian French too: the wording rules
 * drop a space before "!", "?" and ";" but leave ":" alone, so both French variants read "Langue
 * actuelle : {{language}}".
 */
export const settings = {
  eyebrow: ['Preferences', '환경설정', 'Préférences'],
  title: ['Settings', '설정', 'Paramètres'],
  subtitle: [
    'Choose how the app works for you.',
    '앱 사용 환경을 설정하세요.',
    'Choisissez comment l’application fonctionne pour vous.',
  ],
  languageSection: ['Language', '언어', 'Langue'],
  languageHint: [
    'The change applies right away.',
    '변경 사항은 바로 적용됩니다.',
    'La modification s’applique immédiatement.',
  ],
  languageDescription: [
    'Choose the language of the app.',
    '앱에서 사용할 언어를 선택하세요.',
    'Choisissez la langue de l’application.',
  ],
  appLanguage: ['App language', '앱 언어', 'Langue de l’application'],
  saving: ['Saving language…', '언어 저장 중…', 'Enregistrement de la langue…'],
  activeLanguage: ['Current language: {{language}}', '현재 언어: {{language}}', 'Langue actuelle : {{language}}'],
  languageSaveFailed: [
    'Could not update the language. Please try again.',
    '언어를 변경하지 못했습니다. 다시 시도해 주세요.',
    'Impossible de modifier la langue. Veuillez réessayer.',
  ],
} as const satisfies TextRows;
