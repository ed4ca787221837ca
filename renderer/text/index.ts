// Everything that other rooms use of the interface texts: languages, keyed and literal texts, formatters, locales.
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
  parseLocaleCatalog,
  resolveLocaleCode,
} from './localeCatalog';
export { compareText, formatLocaleDateTime, formatLocaleNumber, formatShortDate } from './localeFormatters';
export { type AppPreferences, loadAppPreferences, saveAppPreferences } from './preferences';
export { RichText } from './RichText';
export { switchUiLanguage, useTranslation, useUiLanguage } from './runtime';
export { translateSourceText, useSourceText } from './sourceText';
export { loadTexts } from './texts';
export { translateKey } from './translateKey';
export { translateUiText, UiText, useUiText } from './uiText';
