/** Everything that other rooms use of the interface texts: languages, keyed and literal texts, formatters, locales. */
export {
  getCurrentLanguage,
  normalizeLanguage,
  pickSupportedLanguage,
  setCurrentLanguage,
  subscribeLanguage,
  type UiLanguage,
} from './language';
