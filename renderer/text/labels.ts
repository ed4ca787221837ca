import type { TextValues } from './translateKey';

type Translator = (key: string, values?: TextValues) => string;

let translator: Translator = (key) => key;

export function setTranslator(translate: Translator): void {
  translator = translate;
}

/** The text of a key in the current language, for label functions outside components. */
export function translateLabel(key: string, values?: TextValues): string {
  return translator(key, values);
}

// The keys of these groups are the values themselves.
const labelOf = (group: string) => (value: string) => translateLabel(`${group}.${value}`);

export const channelStatusLabel = labelOf('channelStatus');
export const categoryLabel = labelOf('categories');
export const inputModeLabel = labelOf('inputMode');
export const inputModeDescription = labelOf('inputModeDesc');
export const outputKindLabel = labelOf('outputKind');
export const exportAdapterLabel = labelOf('exportAdapter');
