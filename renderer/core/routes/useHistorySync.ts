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

    apply(readAddress());
    if (WEB_PLUGIN_PATH.test(window.location.pathname)) writeAddress(NavigationStore.getState().route, true);

    const unsubscribe = NavigationStore.subscribe(({ route }, { route: shown }) => {
      if (applying || route === shown) return;
      const replace = takeReplaceEntry();
      // The same page once more, such as a click on its own tab: nothing is left.
      if (addressOf(route) === addressOf(shown)) return;
      // The screen stays until the guards agree; without unsaved work that is at once.
      apply(shown);
      guardedNavigate(() => {
        apply(route);
        writeAddress(route, replace);
      });
    });

    const handlePop = () => {
      const route = readAddress();
      const { route: shown } = NavigationStore.getState();
      if (addressOf(route) === addressOf(shown)) return;
      // The browser shows the new address already: the old one comes back until the guards agree.
      writeAddress(shown, true);
      guardedNavigate(() => {
        apply(route);
        writeAddress(route, true);
      });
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

function writeAddress(route: AppRoute, replace: boolean): void {
  if (replace) window.history.replaceState(null, '', addressOf(route));
  else window.history.pushState(null, '', addressOf(route));
}
