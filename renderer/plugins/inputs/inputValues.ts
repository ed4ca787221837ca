import { formatValue, getCurrentLanguage, translateKey } from '../../text';
import { normalizeImageSize } from './imageSizes';
import type { CurationGroup, DropdownSpec } from './mediaInputConfig';

/** A valid value for each dropdown; values that were given for anything else are dropped. */
export function resolveDropdownValues(
  dropdowns: readonly DropdownSpec[],
  given: Readonly<Record<string, string>> = {},
): Record<string, string> {
  return Object.fromEntries(
    dropdowns.map(({ id, options, defaultValue }) => {
      const value = id === 'ratio' && given[id] ? normalizeImageSize(given[id]) : given[id];
      const isValid = value && (options.length === 0 || options.includes(value));
      return [id, isValid ? value : defaultValue || options[0] || ''];
    }),
  );
}

/** What an earlier generation has answered, as far as the questions still offer it: one answer each. */
export function presetCurationAnswers(
  preset: Readonly<Record<string, readonly string[]>>,
  groups: readonly CurationGroup[],
): Record<string, string[]> {
  return Object.fromEntries(
    groups.flatMap(({ id, options }) => {
      const answer = preset[id]?.find((value) => options.includes(value));
      return answer === undefined ? [] : [[id, [answer]]];
    }),
  );
}

/** In the current language, where the label is a text key. */
export function translateMediaLabel(label: string, language: string = getCurrentLanguage()): string {
  return label.startsWith('media.') ? translateKey(label, language) : label;
}

export function dropdownOptionLabel(
  { optionLabels, display }: Pick<DropdownSpec, 'optionLabels' | 'display'>,
  value: string,
  language: string = getCurrentLanguage(),
): string {
  const label = optionLabels?.[value];
  return label === undefined ? formatValue(value, language, display) : translateMediaLabel(label, language);
}
