import type { WindowSettings, WorldMessage } from '../pageWorlds';

const DEVELOPER_KEYS = /^(F5|F12|ctrl\+(shift\+)?(F5|R)|ctrl\+shift\+[CIJ])$/;
/** On a Mac, Control alone edits text, and ⌘H hides the application. */
const isMac = /^mac/i.test(navigator.platform);
/**
 * Keys by which the browser opens, saves, searches, prints or closes what it takes for a web page, or shows its own
 * pages.
 */
const BROWSER_KEYS =
  /^(F1|F3|F7|alt\+Home|shift\+(Escape|F3)|ctrl\+([DFGJNOPSTUW,]|F4)|ctrl\+shift\+([BDGMNOPTWY]|Delete))$/;
const HISTORY_KEY = isMac ? 'ctrl+Y' : 'ctrl+H';

/** Keeps the browser's own habits out of an application window. */
export function applyWindowRules(settings: WindowSettings, tellHost: (message: WorldMessage) => void): void {
  const refuseBrowserKeys = (event: KeyboardEvent) => {
    const shortcut = shortcutOf(event);
    const isBrowsers = BROWSER_KEYS.test(shortcut) || shortcut === HISTORY_KEY;
    if (!isBrowsers && (settings.devTools || !DEVELOPER_KEYS.test(shortcut))) return;
    // Added last: the page's own shortcuts ignore an event whose default is prevented.
    addEventListener('keydown', () => event.preventDefault(), { once: true });
  };
  addEventListener('keydown', refuseBrowserKeys, { capture: true });
  // The browser's menu offers its developer tools. Added last, too: the page has a menu where people type.
  if (!settings.devTools) {
    const refuseMenu = (event: MouseEvent) => event.preventDefault();
    const refuseLast = () => {
      removeEventListener('contextmenu', refuseMenu);
      addEventListener('contextmenu', refuseMenu);
    };
    addEventListener('contextmenu', refuseLast, { capture: true });
  }
  // What is dropped where the page doesn't want it would open in a window of the browser.
  for (const type of ['dragover', 'drop'] as const) addEventListener(type, refuseDrop);

  if (settings.guardsNavigation) {
    navigation.addEventListener('navigate', (event) => {
      const { url, sameDocument } = event.destination;
      if (sameDocument || event.downloadRequest !== null || !event.cancelable || /^https?:/.test(url)) return;
      event.preventDefault();
      tellHost({ kind: 'navigate', url });
    });
  }

  if (settings.refusesWindows) {
    // Caught here, the link costs no flash of a window that the host has to close again.
    const refuse = (event: MouseEvent) => {
      const link = event.composedPath().find((node) => node instanceof HTMLAnchorElement && node.href !== '');
      if (event.defaultPrevented || event.button === 2 || !(link instanceof HTMLAnchorElement) || link.download) return;
      const elsewhere = link.target !== '' && !/^_(self|top|parent)$/i.test(link.target);
      if (!elsewhere && event.button === 0 && !event.ctrlKey && !event.metaKey && !event.shiftKey) return;
      event.preventDefault();
      tellHost({ kind: 'openWindow', url: link.href });
    };
    addEventListener('click', refuse);
    addEventListener('auxclick', refuse);
  }
}

function shortcutOf({ ctrlKey, metaKey, altKey, shiftKey, key, keyCode }: KeyboardEvent): string {
  const commands = metaKey || (ctrlKey && !isMac);
  const modifiers = [commands && 'ctrl+', altKey && 'alt+', shiftKey && 'shift+'].filter(Boolean).join('');
  // The browser goes by the key's code: with a Russian layout, Ctrl+N comes with the letter "т".
  return modifiers + (keyCode >= 65 && keyCode <= 90 ? String.fromCharCode(keyCode) : key);
}

function refuseDrop(event: DragEvent): void {
  const [target] = event.composedPath();
  const takesDrops = target instanceof Element && target.closest('input, textarea, [contenteditable]');
  if (event.defaultPrevented || takesDrops || !event.dataTransfer) return;
  event.preventDefault();
  event.dataTransfer.dropEffect = 'none';
}
