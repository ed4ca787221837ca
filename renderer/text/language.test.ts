// @vitest-environment node
import { expect, it, vi } from 'vitest';
import {
  getCurrentLanguage,
  normalizeLanguage,
  pickSupportedLanguage,
  setCurrentLanguage,
  subscribeLanguage,
} from './language';

// The language part has to match as a whole, so "kok" is not Korean. Canadian French needs exactly
// that region; with a further subtag it falls back to "fr-FR".
it.each([
  ['ko_kr', 'ko'],
  [' EN-gb ', 'en'],
  ['fr', 'fr-FR'],
  ['fr-BE', 'fr-FR'],
  ['fr-CA-x-test', 'fr-FR'],
  ['FR_ca', 'fr-CA'],
  ['kok', undefined],
  ['', undefined],
  [7, undefined],
])('maps the locale %j to %s', (value, language) => {
  expect(normalizeLanguage(value)).toBe(language);
});

it('picks the first language that it supports, else English', () => {
  expect(pickSupportedLanguage(['de-DE', 'fr-CA', 'en'])).toBe('fr-CA');
  expect(pickSupportedLanguage([])).toBe('en');
});

it('tells listeners about changes only, until they unsubscribe', () => {
  const listener = vi.fn();
  const unsubscribe = subscribeLanguage(listener);
  setCurrentLanguage('ko');
  // Setting the same language again must stay silent.
  setCurrentLanguage('ko');
  unsubscribe();
  // Proves that the listener is gone, and puts the shared language back.
  setCurrentLanguage('en');
  expect(listener.mock.calls).toEqual([['ko']]);
  expect(getCurrentLanguage()).toBe('en');
});
