// The formatters in the current language, for code that has no language at hand.
import { DATE_FORMAT_PRESETS, type DateValue, formatDate, formatNumber } from './formatters';
import { getCurrentLanguage } from './language';
import { rememberFormat } from './rememberFormat';

const SHORT_DATE: Intl.DateTimeFormatOptions = { year: 'numeric', month: 'short', day: 'numeric' };

export function formatLocaleNumber(value: unknown, locale: string = getCurrentLanguage()): string {
  return formatNumber(value, locale);
}

function formatLocaleDate(
  value: DateValue,
  options: Intl.DateTimeFormatOptions = SHORT_DATE,
  locale: string = getCurrentLanguage(),
): string {
  return formatDate(value, options, locale);
}

export function formatLocaleDateTime(value: DateValue, locale?: string): string {
  return formatLocaleDate(value, DATE_FORMAT_PRESETS.dateTime, locale);
}

export function formatShortDate(value: DateValue): string {
  return formatLocaleDate(value);
}

const collator = rememberFormat((locale) => new Intl.Collator(locale, { sensitivity: 'base' }));
const nameCollator = rememberFormat((locale) => new Intl.Collator(locale, { sensitivity: 'base', numeric: true }));

/** Orders texts as readers of the language expect; letters that differ in case or accent only are equal. */
export function compareText(a: string, b: string, locale: string = getCurrentLanguage()): number {
  return collator(locale).compare(a, b);
}

/** The same for names that people number: "Level 2" stands before "Level 10". */
export function compareNames(a: string, b: string, locale: string = getCurrentLanguage()): number {
  return nameCollator(locale).compare(a, b);
}
