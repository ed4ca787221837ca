import { getCurrentLanguage } from './language';
import { type TextValues, translateKey } from './translateKey';

/** The text of a key in the current language, for label functions outside components. */
export function translateLabel(key: string, values?: TextValues): string {
  return translateKey(key, getCurrentLanguage(), values);
}

// The keys of these groups are the values themselves.
const labelOf = (group: string) => (value: string) => translateLabel(`${group}.${value}`);

export const channelStatusLabel = labelOf('channelStatus');
export const categoryLabel = labelOf('categories');
export const inputModeLabel = labelOf('inputMode');
export const inputModeDescription = labelOf('inputModeDesc');
export const outputKindLabel = labelOf('outputKind');
export const exportAdapterLabel = labelOf('exportAdapter');
