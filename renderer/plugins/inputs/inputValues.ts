import { formatValue, getCurrentLanguage, translateKey, translateUiText } from '../../text';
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

/** What people read for a name of the service's own, such as "skillType". A text that is none is only translated. */
export function wordsForKey(key: string, language: string = getCurrentLanguage()): string {
  const words = /\s/.test(key)
    ? key
    : key.replaceAll(/[_-]+/g, ' ').replaceAll(/([a-z\d])([A-Z])/g, (_, end, start) => `${end} ${start.toLowerCase()}`);
  return translateUiText(words.charAt(0).toUpperCase() + words.slice(1), language);
}

/** What a reference can be for, by the service's names. */
const REFERENCE_USES = new Map([
  ['reproduce', 'Redraw it'],
  ['edit', 'Change it'],
  ['style_ref', 'Use only its style'],
]);

export function curationOptionLabel(
  { id, display }: Pick<CurationGroup, 'id' | 'display'>,
  option: string,
  language: string = getCurrentLanguage(),
): string {
  const use = id === 'intent' ? REFERENCE_USES.get(option) : undefined;
  return use ? translateUiText(use, language) : formatValue(option, language, display);
}

export function dropdownOptionLabel(
  { optionLabels, display }: Pick<DropdownSpec, 'optionLabels' | 'display'>,
  value: string,
  language: string = getCurrentLanguage(),
): string {
  const label = optionLabels?.[value];
  return label === undefined ? formatValue(value, language, display) : translateMediaLabel(label, language);
}
