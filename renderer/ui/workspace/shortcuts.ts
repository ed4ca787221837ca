// Keys of a workspace: which press means which shortcut, and how one is written.
import { keyName } from '../../text';

export interface Shortcut {
  /**
   * Such as "Mod+Shift+S", "Delete" or "?". Mod is ⌘ on a Mac and Ctrl elsewhere, Ctrl is that key everywhere. Several
   * mean the same.
   */
  keys: string | readonly string[];
  run(event: KeyboardEvent): void;
  /** Also while somebody is writing; only for keys with Mod, or for Escape. */
  inTextFields?: boolean;
}

interface KeyPress {
  key: string;
  code: string;
  ctrlKey: boolean;
  metaKey: boolean;
  shiftKey: boolean;
  altKey: boolean;
}

const isMac = (): boolean => /mac/i.test(navigator.platform);

/** Letters and digits by their place on the keyboard where the layout writes others, as Korean does. */
function pressedKeys({ key, code }: KeyPress): string[] {
  const named = key === ' ' ? 'Space' : key;
  const place = /^(?:Key|Digit)(.)$/.exec(code)?.[1];
  return place && !/^[\x20-\x7e]$/.test(key) ? [named, place] : [named];
}

export function matchesShortcut(press: KeyPress, { keys }: Pick<Shortcut, 'keys'>): boolean {
  return (typeof keys === 'string' ? [keys] : keys).some((each) => matchesKeys(press, each));
}

export function matchesKeys(press: KeyPress, keys: string, mac = isMac()): boolean {
  const parts = keys.split(/\+(?=.)/);
  const key = parts.pop() ?? '';
  const wants = (modifier: string) => parts.includes(modifier);
  // "?" and "+" are written with Shift on some keyboards only, and so are digits in France.
  const shiftMatters = key.length > 1 || /[a-z]/i.test(key);
  return (
    press.ctrlKey === (wants('Ctrl') || (!mac && wants('Mod'))) &&
    press.metaKey === (mac && wants('Mod')) &&
    press.altKey === wants('Alt') &&
    (!shiftMatters || press.shiftKey === wants('Shift')) &&
    pressedKeys(press).some((pressed) => pressed.toLowerCase() === key.toLowerCase())
  );
}

/** In the order in which Macs write them. */
const MAC_SIGNS = { Alt: '⌥', Shift: '⇧', Mod: '⌘' };

/** As menus and tooltips write it: "Ctrl+Shift+Z", on a Mac "⇧⌘Z". Of several keys the first is shown. */
export function shortcutText({ keys }: Pick<Shortcut, 'keys'>, mac = isMac()): string {
  const parts = (typeof keys === 'string' ? keys : (keys[0] ?? '')).split(/\+(?=.)/);
  const key = keyName(parts.pop() ?? '');
  if (!mac || parts.includes('Ctrl')) {
    return [...parts.map((part) => (part === 'Mod' ? 'Ctrl' : keyName(part))), key].join('+');
  }
  const signs = Object.entries(MAC_SIGNS).filter(([modifier]) => parts.includes(modifier));
  return signs.map(([, sign]) => sign).join('') + key;
}

const TEXT_FIELD =
  'textarea, select, [contenteditable=""], [contenteditable="true"], [role="textbox"], ' +
  'input:not([type="checkbox"], [type="radio"], [type="range"], [type="button"], [type="color"], [type="file"])';

export const isTextField = (element: Element | null): boolean => element?.closest(TEXT_FIELD) != null;

const ARROWS = /^(Arrow|Home$|End$|Page)/;
/** Controls whose arrow keys move something of their own. */
const MOVES_ITSELF =
  'input[type="range"], input[type="radio"], [role="slider"], [role="separator"], [role="tab"], [role="option"], ' +
  '[role="treeitem"], [role="radio"], [role="combobox"], [role="listbox"], [role="toolbar"] *, [role="menu"] *';

/** A slider that was clicked is held as by key: people see what the arrows move. */
export const isHeldSlider = (element: Element | null, { key }: KeyPress): boolean =>
  ARROWS.test(key) && element?.matches('input[type="range"], [role="slider"]') === true;

/** Whether the focused control does something of its own with the key: Enter on a button, arrows on a slider. */
export function ownsKey(element: Element | null, { key, ctrlKey, metaKey, altKey }: KeyPress): boolean {
  if (!element || ctrlKey || metaKey || altKey) return false;
  if (key === 'Enter' || key === ' ') {
    return element.matches('button, a[href], summary, input, [role="button"], [role="menuitem"], [role="treeitem"]');
  }
  return ARROWS.test(key) && element.matches(MOVES_ITSELF);
}
