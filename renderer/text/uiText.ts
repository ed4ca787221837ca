// Texts that screens write in place, mostly in English.
import { useCallback } from 'react';
import { findFrench } from './french';
import { englishLiterals } from './literals';
import { useUiLanguage } from './runtime';

const koTextDictionary = new Map(englishLiterals.map(([en, ko]) => [en, ko]));

// Where several English texts share a Korean one, the last of them answers for it.
const koTextReverse = new Map(englishLiterals.map(([en, ko]) => [ko, en]));

/** Shows a literal text in a language. A text that isn't known there comes back as it is. */
export function translateUiText(text: string, language: string): string {
  if (language === 'ko') return koTextDictionary.get(text) ?? text;
  const english = koTextReverse.get(text) ?? text;
  return language.startsWith('fr') ? (findFrench(english, language) ?? text) : english;
}

export function useUiText(): (text: string) => string {
  const language = useUiLanguage();
  return useCallback((text) => translateUiText(text, language), [language]);
}

export function UiText({ source }: { source: string }): string {
  return useUiText()(source);
}
