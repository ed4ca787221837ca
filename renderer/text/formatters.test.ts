/*
 * Checks the formatters by what they print, mostly in one table of results and expected texts.
 * Spaces are made plain before comparing, so the expected texts can be typed with ordinary ones.
 * The dates have tests of their own because they depend on the time zone of the process.
 */
import { afterEach, describe, expect, it, vi } from 'vitest';
import {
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
} from './formatters';
import { setCurrentLanguage } from './language';
import { compareText, formatShortDate } from './localeFormatters';

/** `Intl` writes narrow and no-break spaces. */
const plain = (text: string) => text.replace(/[\u00a0\u202f]/g, ' ');

afterEach(() => setCurrentLanguage('en'));

// The formatters run while this table is built, before any test or hook. One byte less than 1024
// ** 2 still has the exponent 1 and rounds up to 1,024.0 KB, and 1024 ** 5 stays in TB, the
// largest unit. A ratio of 2.5 gives 250%.
it.each([
  [formatNumber('12', 'en'), '—'],
  [formatNumber(1234.5, 'fr-FR'), '1 234,5'],
  [formatBytes(0, 'en'), '0 B'],
  [formatBytes(1023, 'en'), '1,023 B'],
  [formatBytes(1024, 'en'), '1.0 KB'],
  [formatBytes(1536, 'en'), '1.5 KB'],
  [formatBytes(1024 ** 2 - 1, 'en'), '1,024.0 KB'],
  [formatBytes(1024 ** 3, 'en'), '1.0 GB'],
  [formatBytes(1024 ** 5, 'en'), '1,024.0 TB'],
  [formatBytes(-1, 'en'), '—'],
  [formatCredits(12.345, 'en'), '12.345'],
  [formatCredits(12.345, 'en', 'balance'), '12'],
  [formatQuantity(2.6, 'item', 'en'), '3 items'],
  [formatQuantity(1.5, 'credit', 'en'), '1.5 credits'],
  [formatQuantity(3, 'credit', 'ko'), '3 크레딧'],
  [formatQuantity(1, 'voiceSentence', 'en'), 'Sentence 1 dialogue'],
  [formatQuantity(Number.NaN, 'item', 'en'), '—'],
  [formatCurrency(12000, 'KRW', 'en'), '₩12,000'],
  [formatPercent(0.256, 'en'), '26%'],
  [formatPercent(25.6, 'en', 'whole'), '26%'],
  [formatTechnical(2, 'en', '×'), '2×'],
  [formatTechnical(1.23456, 'en', 'm'), '1.235 m'],
  [formatDuration(75.9), '1:15'],
  [formatDuration(3600), '60:00'],
  [formatDuration(65, true), '01:05'],
  [formatDuration(-1), '—'],
  [formatValue('auto', 'en', { kind: 'percent' }), 'auto'],
  [formatValue(Number.POSITIVE_INFINITY, 'en'), '—'],
  [formatValue(5, 'en'), '5'],
  [formatValue('2.5', 'en', { kind: 'percent' }), '250%'],
  [formatValue('30', 'en', { kind: 'unit', unit: 'second' }), '30 sec'],
  [formatValue('30', 'en', { kind: 'unit', unit: 'second' }, 'Half a minute'), 'Half a minute'],
])('gives %j', (text, expected) => {
  expect(plain(text)).toBe(expected);
});

describe('dates', () => {
  afterEach(() => vi.unstubAllEnvs());

  it('reads a day without a time as that day everywhere', () => {
    // One zone on either side of UTC: midnight UTC on May 1 is still April 30 in Los Angeles.
    for (const zone of ['America/Los_Angeles', 'Asia/Seoul']) {
      vi.stubEnv('TZ', zone);
      expect(formatShortDate('2026-05-01')).toBe('May 1, 2026');
    }
  });

  // Null needs its own check in the formatter, as `new Date(null)` is a valid day in 1970.
  it.each([null, undefined, '', 'soon'])('shows a dash for %j', (value) => {
    expect(formatDate(value, {}, 'en')).toBe('—');
  });
});

it('compares texts without regard to case and accents', () => {
  expect(compareText('Éclair', 'eclair', 'fr-FR')).toBe(0);
  // By character codes "B" (66) would come before "a" (97).
  expect(compareText('a', 'B')).toBeLessThan(0);
});
