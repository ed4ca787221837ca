import { useLayoutEffect } from 'react';
import type { AppRoute } from '../appRoute';
import { guardedNavigate } from '../guards/guardedNavigate';
import { takeReplaceEntry } from './navigateTo';
import { NavigationStore } from './navigationStore';
import { parseBrowserPath, routeToBrowserPath, WEB_PLUGIN_PATH } from './routePaths';

/**
 * Keeps the address bar and the route in step, and lets every change of route pass the guards of unsaved work first.
 * The shell runs it once. It is a layout effect, so that the address has been read before any other effect looks at the
 * route.
 */
export function useHistorySync(): void {
  useLayoutEffect(() => {
    let applying = false;
    const apply = (route: AppRoute) => {
      applying = true;
      try {
        NavigationStore.setState({ route });
      } finally {
        applying = false;
      }
    };

    // Each entry of the history carries its number, so that a held step can be taken back and made again.
    let shownEntry = entryNumber() ?? 0;
    apply(readAddress());
    const isWebPluginPage = WEB_PLUGIN_PATH.test(window.location.pathname);
    writeEntry(shownEntry, isWebPluginPage ? addressOf(NavigationStore.getState().route) : undefined);

    const unsubscribe = NavigationStore.subscribe(({ route }, { route: shown }) => {
      if (applying || route === shown) return;
      const replace = takeReplaceEntry();
      // The same page once more, such as a click on its own tab: nothing is left.
      if (addressOf(route) === addressOf(shown)) return;
      // The screen stays until the guards agree; without unsaved work that is at once.
      apply(shown);
      guardedNavigate(() => {
        apply(route);
        if (!replace) shownEntry += 1;
        writeEntry(shownEntry, addressOf(route), replace);
      });
    });

    const handlePop = () => {
      const target = entryNumber() ?? shownEntry + 1;
      // The way back from a held step ends here.
      if (target === shownEntry) return;
      const route = readAddress();
      let held = false;
      const show = () => {
        apply(route);
        if (held) window.history.go(target - shownEntry);
        else writeEntry(target, addressOf(route));
        shownEntry = target;
      };
      if (addressOf(route) === addressOf(NavigationStore.getState().route)) show();
      else guardedNavigate(show);
      if (shownEntry === target) return;
      held = true;
      window.history.go(shownEntry - target);
    };
    window.addEventListener('popstate', handlePop);

    return () => {
      unsubscribe();
      window.removeEventListener('popstate', handlePop);
    };
  }, []);
}

function readAddress(): AppRoute {
  return parseBrowserPath(window.location.pathname, window.location.search);
}

function addressOf(route: AppRoute): string {
  // Two slashes at the start would name another host, which the browser refuses with an exception.
  return routeToBrowserPath(route).replace(/^\/{2,}/, '/');
}

interface EntryState {
  entry: number;
}

/** The number of the history's current entry; undefined for one that was made by something else. */
function entryNumber(): number | undefined {
  return (window.history.state as EntryState | null)?.entry;
}

/** Without an address the entry keeps its own. */
function writeEntry(entry: number, address?: string, replace = true): void {
  const state: EntryState = { entry };
  if (replace) window.history.replaceState(state, '', address);
  else window.history.pushState(state, '', address);
}
