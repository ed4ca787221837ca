import { useCallback } from 'react';
import { translateSourceText, translateUiText, useUiLanguage } from '../../../text';

/** For texts of this workspace, which are written in English or in Korean. */
export function useThreeDText(): (text: string) => string {
  const language = useUiLanguage();
  return useCallback((text) => translateUiText(translateSourceText(text, language), language), [language]);
}
