// Texts that screens write in place, mostly in English, some in Korean.
import { useCallback } from 'react';
import { useUiLanguage } from './runtime';
import { translateSourceText } from './sourceText';
import { textsIn } from './texts';

/** Shows a literal text in a language. A text that isn't known there comes back as it is. */
export function translateUiText(text: string, language: string): string {
  return textsIn(language).ui.get(text) ?? (/[가-힣]/.test(text) ? translateSourceText(text, language) : text);
}

export function useUiText(): (text: string) => string {
  const language = useUiLanguage();
  return useCallback((text) => translateUiText(text, language), [language]);
}

export function UiText({ source }: { source: string }): string {
  return useUiText()(source);
}
