import type { TextRow } from './catalog/rows';
import { getCurrentLanguage } from './language';

/** Not in the catalogue, where "Delete" is what a button does. */
const KEY_NAMES: Readonly<Record<string, TextRow>> = {
  Shift: ['Shift', 'Shift', 'Maj'],
  Enter: ['Enter', 'Enter', 'Entrée'],
  Delete: ['Delete', 'Delete', 'Suppr'],
  PageUp: ['Page Up', 'Page Up', 'Page préc.'],
  PageDown: ['Page Down', 'Page Down', 'Page suiv.'],
  click: ['click', '클릭', 'clic'],
};

/** What is written on a key of the keyboard. */
export function keyName(key: string): string {
  const column = { en: 0, ko: 1, 'fr-FR': 2, 'fr-CA': 2 }[getCurrentLanguage()];
  return KEY_NAMES[key]?.[column] ?? key;
}
