// Everything that other rooms use of the interface texts: languages, keyed and literal texts, formatters, locales.
//
// The page loads one language, and the texts of the rooms that are open. Small screens have theirs from the start. A
// large workspace says once which rooms of `rooms.ts` it takes texts from, in its main file, after the imports:
//
//   await loadTexts('sprite', 'media');
//
// The file is ready when they are, so everything in it reads texts as all other screens do, in every language that the
// person chooses later. A test names the file that shows a text which nobody has loaded.
export { applyUiLanguage, preferredSystemLanguages } from './applyUiLanguage';
export {
  DATE_FORMAT_PRESETS,
  type DateValue,
  formatBytes,
  formatCredits,
  formatCurrency,
  formatDate,
  formatDuration,
  formatNumber,
  formatPercent,
  formatQuantity,
  formatTechnical,
  formatValue,
  type ValueFormatSpec,
} from './formatters';
export { keyName } from './keyName';
export {
  categoryLabel,
  channelStatusLabel,
  exportAdapterLabel,
  inputModeDescription,
  inputModeLabel,
  outputKindLabel,
} from './labels';
export {
  getCurrentLanguage,
  normalizeLanguage,
  setCurrentLanguage,
  subscribeLanguage,
  type UiLanguage,
} from './language';
export {
  createLocaleCatalogClient,
  fetchLocaleLoader,
  hostLocaleLoader,
  type LocaleCatalogClient,
  type LocaleCatalogItem,
  localeOptionsFromCatalog,
  localesInStorage,
  parseLocaleCatalog,
  resolveLocaleCode,
} from './localeCatalog';
export {
  compareNames,
  compareText,
  formatLocaleDateTime,
  formatLocaleNumber,
  formatShortDate,
} from './localeFormatters';
export { type AppPreferences, loadAppPreferences, saveAppPreferences } from './preferences';
export { RichText } from './RichText';
export { switchUiLanguage, useTranslation, useUiLanguage } from './runtime';
export { translateSourceText, useSourceText } from './sourceText';
export { loadTexts } from './texts';
export { translateKey } from './translateKey';
export { translateUiText, UiText, useUiText } from './uiText';
