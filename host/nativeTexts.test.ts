import { expect, it } from 'vitest';
import { nativeLocale } from './nativeTexts';

it.each([
  ['ko_KR', 'ko'],
  [' KO ', 'ko'],
  ['FR_ca', 'fr-CA'],
  ['fr-CA-x', 'fr-FR'],
  ['fr-BE', 'fr-FR'],
  ['kok-IN', 'en'],
  ['pt-BR', 'en'],
  ['', 'en'],
  [undefined, 'en'],
])('takes %j for %s', (value, locale) => {
  expect(nativeLocale(value)).toBe(locale);
});
