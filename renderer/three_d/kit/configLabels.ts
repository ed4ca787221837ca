import { useCallback } from 'react';
import { useTranslation } from '../../text';

type Translator = ReturnType<typeof useTranslation>['t'];

/** Two labels that differ in one capital can't have one name. */
const OWN_NAMES: Readonly<Record<string, string>> = { 'Character preset': 'characterPreset2' };

/** "Blush color (RGB)" as blushColorRGB. */
function camelCase(label: string): string {
  const [first = '', ...others] = label.match(/[A-Za-z0-9]+/g) ?? [];
  return first.toLowerCase() + others.map((word) => word.charAt(0).toUpperCase() + word.slice(1)).join('');
}

/**
 * The configurations of the workspaces name things by the key of a text or in English. English labels have their texts in
 * one group of the catalogue, under their own words; what isn't there is the same in every language.
 */
export function translateConfigLabel(t: Translator, label: string): string {
  if (/^(production|media)\./.test(label)) return t(label);
  const key = `production.cfg.${OWN_NAMES[label] ?? camelCase(label)}`;
  const text = t(key);
  return text === key ? label : text;
}

export function useConfigLabel(): (label: string) => string {
  const { t } = useTranslation();
  return useCallback((label) => translateConfigLabel(t, label), [t]);
}
