// Texts that screens write in place in Korean.
import { useCallback } from 'react';
import { useUiLanguage } from './runtime';
import { findSourcePattern } from './sourcePatterns';
import { textsIn } from './texts';

/** Shows a Korean source text in a language. A text that isn't known there comes back as it is. */
export function translateSourceText(text: string, language: string): string {
  if (language === 'ko') return text;
  const known = textsIn(language).source.get(text);
  if (known !== undefined) return known;
  const rule = findSourcePattern(text);
  return rule ? text.replace(rule.pattern, language.startsWith('fr') ? rule.french : rule.english) : text;
}

export function useSourceText(): (text: string) => string {
  const language = useUiLanguage();
  return useCallback((text) => translateSourceText(text, language), [language]);
}
