import { isAppAddress, resolveAddress } from './appAddress';
import { NavigationStore } from './navigationStore';
import { openExternalUrl } from './openExternalUrl';
import { parseBrowserPath } from './routePaths';

let replaceEntry = false;

/** Whether the route change under way takes the place of the current history entry. Asking clears it. */
export function takeReplaceEntry(): boolean {
  const taken = replaceEntry;
  replaceEntry = false;
  return taken;
}

function showPage({ pathname, search }: URL, replace: boolean): void {
  replaceEntry = replace;
  NavigationStore.setState({ route: parseBrowserPath(pathname, search) });
}

/** Goes to the screen that the address names, whatever its origin. */
export function setRouteFromUrl(address: string, replace = false): void {
  const url = resolveAddress(address);
  if (url) showPage(url, replace);
}

/** Follows an address: inside the application where it belongs to it, else in the system's browser. */
export function navigateTo(address: string, replace = false): void {
  const url = resolveAddress(address);
  if (!url) return;
  if (isAppAddress(url)) showPage(url, replace);
  else openExternalUrl(url.href);
}
