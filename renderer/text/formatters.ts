import { rememberFormat } from './rememberFormat';
import { translateKey } from './translateKey';

/** Stands for every value that can't be shown. */
const NOTHING = '—';

export const DATE_FORMAT_PRESETS = {
  date: { year: 'numeric', month: '2-digit', day: '2-digit' },
  dateTime: { dateStyle: 'medium', timeStyle: 'short' },
} as const satisfies Record<string, Intl.DateTimeFormatOptions>;

type QuantityUnit = 'item' | 'call' | 'character' | 'credit';

/** How the raw value of an option is shown. */
export interface ValueFormatSpec {
  kind: string;
  scale?: 'whole';
  unit?: string;
  maximumFractionDigits?: number;
}

export type DateValue = Date | string | number | null | undefined;

const isFiniteNumber = (value: unknown): value is number => Number.isFinite(value);

const numberFormat = rememberFormat(
  (locale, options?: Intl.NumberFormatOptions) => new Intl.NumberFormat(locale, options),
);

/** Cached for each time zone: a formatter keeps the one in which it was made, and people travel. */
const dateFormat = rememberFormat(
  (locale, [options]: [options?: Intl.DateTimeFormatOptions, zone?: string] = []) =>
    new Intl.DateTimeFormat(locale, options),
);

/** Told by its offsets in winter and summer, which is quicker than to ask for its name. */
const currentZone = () => [0, 6].map((month) => new Date(2027, month).getTimezoneOffset()).join();

export function formatNumber(value: unknown, locale: string, options?: Intl.NumberFormatOptions): string {
  return isFiniteNumber(value) ? numberFormat(locale, options).format(value) : NOTHING;
}

const BYTE_UNITS = ['B', 'KB', 'MB', 'GB', 'TB'] as const;

export function formatBytes(bytes: unknown, locale: string): string {
  if (!isFiniteNumber(bytes) || bytes < 0) return NOTHING;
  const exponent = Math.min(4, Math.max(0, Math.floor(Math.log(bytes) / Math.log(1024))));
  const digits = exponent === 0 ? 0 : 1;
  const size = formatNumber(bytes / 1024 ** exponent, locale, {
    minimumFractionDigits: digits,
    maximumFractionDigits: digits,
  });
  return `${size} ${BYTE_UNITS[exponent]}`;
}

/** A balance is shown in whole credits, a price with everything behind the point. */
export function formatCredits(value: unknown, locale: string, mode: 'exact' | 'balance' = 'exact'): string {
  return formatNumber(value, locale, { maximumFractionDigits: mode === 'balance' ? 0 : 20 });
}

/** A number with its counted noun. Beside the units, any other key of the group `quantity` with a `value` works. */
export function formatQuantity(value: unknown, unit: QuantityUnit | (string & {}), locale: string): string {
  if (!isFiniteNumber(value)) return NOTHING;
  const count = unit === 'credit' ? value : Math.round(value);
  const text = formatNumber(count, locale, { maximumFractionDigits: unit === 'credit' ? 20 : 0 });
  return translateKey(`quantity.${unit}`, locale, { count, value: text });
}

export function formatCurrency(amount: unknown, currency: string, locale: string): string {
  return formatNumber(amount, locale, { style: 'currency', currency, currencyDisplay: 'narrowSymbol' });
}

/** The value is a ratio; with the scale "whole", 25 already means 25 %. */
export function formatPercent(value: unknown, locale: string, scale?: 'whole', maximumFractionDigits = 0): string {
  const ratio = isFiniteNumber(value) && scale === 'whole' ? value / 100 : value;
  return formatNumber(ratio, locale, { style: 'percent', maximumFractionDigits });
}

export function formatTechnical(value: unknown, locale: string, unit: string, maximumFractionDigits = 3): string {
  if (!isFiniteNumber(value)) return NOTHING;
  const separator = unit === '×' || unit === '°' ? '' : ' ';
  return `${formatNumber(value, locale, { maximumFractionDigits })}${separator}${unit}`;
}

export function formatDuration(seconds: unknown, twoDigitMinutes = false): string {
  if (!isFiniteNumber(seconds) || seconds < 0) return NOTHING;
  const whole = Math.floor(seconds);
  const minutes = String(Math.floor(whole / 60)).padStart(twoDigitMinutes ? 2 : 1, '0');
  return `${minutes}:${String(whole % 60).padStart(2, '0')}`;
}

export function formatDate(value: DateValue, options: Intl.DateTimeFormatOptions, locale: string): string {
  const date = toDate(value);
  return Number.isNaN(date.getTime()) ? NOTHING : dateFormat(locale, [options, currentZone()]).format(date);
}

function toDate(value: DateValue): Date {
  if (value === null || value === undefined) return new Date(Number.NaN);
  // A day without a time would be read as midnight UTC, which is still the day before in America.
  if (typeof value === 'string' && /^\d{4}-\d{2}-\d{2}$/.test(value)) return new Date(`${value}T00:00:00`);
  return new Date(value);
}

const DECIMAL_NUMBER = /^\s*[+-]?(\d+(\.\d*)?|\.\d+)\s*$/;

/** Shows the value of an option; `override` is the option's own label, where it has one. */
export function formatValue(value: unknown, locale: string, spec?: ValueFormatSpec, override?: string | null): string {
  if (override !== undefined && override !== null) return override;
  if (typeof value === 'number' && !Number.isFinite(value)) return NOTHING;
  if (!spec || (typeof value === 'string' && !DECIMAL_NUMBER.test(value))) return String(value);

  const number = Number(value);
  const { kind, scale, unit, maximumFractionDigits = 3 } = spec;
  if (kind === 'percent') return formatPercent(number, locale, scale);
  if (kind === 'technical') return formatTechnical(number, locale, unit ?? '', maximumFractionDigits);
  return formatNumber(number, locale, {
    maximumFractionDigits,
    ...(kind === 'unit' && { style: 'unit', unit, unitDisplay: 'short' }),
  });
}
