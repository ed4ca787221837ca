import type { WindowSettings, WorldMessage } from '../pageWorlds';

const DEVELOPER_KEYS = /^(F5|F12|ctrl\+(F5|r|u)|ctrl\+shift\+[cijr])$/i;
/** They would open a plain browser window beside the application. */
const BROWSER_KEYS = /^(ctrl\+[nt]|ctrl\+shift\+[nt])$/i;

/** Keeps the browser's own habits out of an application window. */
export function applyWindowRules(settings: WindowSettings, tellHost: (message: WorldMessage) => void): void {
  addEventListener('keydown', (event) => {
    const control = event.ctrlKey || event.metaKey ? 'ctrl+' : '';
    const key = `${control}${event.shiftKey ? 'shift+' : ''}${event.key}`;
    if (BROWSER_KEYS.test(key) || (!settings.devTools && DEVELOPER_KEYS.test(key))) event.preventDefault();
  });
  // The browser's menu offers its developer tools.
  if (!settings.devTools) addEventListener('contextmenu', (event) => event.preventDefault());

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
