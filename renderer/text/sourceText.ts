// Texts that screens write in place in Korean.
import { useCallback } from 'react';
import { enCatalog, koCatalog } from './catalogs';
import { findText } from './catalogTree';
import { findFrench } from './french';
import { koreanLiterals, sharedWithCatalog } from './literals';
import { useUiLanguage } from './runtime';
import { findSourcePattern } from './sourcePatterns';

const webCatalog = new Map<string, string>([
  ...sharedWithCatalog.flatMap((key) => {
    const korean = findText(koCatalog, key);
    const english = findText(enCatalog, key);
    return korean !== undefined && english !== undefined ? [[korean, english] as const] : [];
  }),
  ...koreanLiterals.map(([en, ko]) => [ko, en] as const),
]);

/** Shows a Korean source text in a language. A text that isn't known there comes back as it is. */
export function translateSourceText(text: string, language: string): string {
  if (language === 'ko') return text;
  const french = language.startsWith('fr');
  const english = webCatalog.get(text);
  if (english !== undefined) return french ? (findFrench(english, language) ?? text) : english;
  const rule = findSourcePattern(text);
  return rule ? text.replace(rule.pattern, french ? rule.french : rule.english) : text;
}

export function useSourceText(): (text: string) => string {
  const language = useUiLanguage();
  return useCallback((text) => translateSourceText(text, language), [language]);
}
