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

/** Runs a navigation whose screen takes the place of the current one in the history, so that Back never returns here. */
export function replacingEntry(navigate: () => void): void {
  replaceEntry = true;
  try {
    navigate();
  } finally {
    replaceEntry = false;
  }
}

function showPage({ pathname, search }: URL, replace: boolean): void {
  const show = () => NavigationStore.setState({ route: parseBrowserPath(pathname, search) });
  if (replace) replacingEntry(show);
  else show();
}

/** Follows an address: inside the application where it belongs to it, else in the system's browser. */
export function navigateTo(address: string, replace = false): void {
  const url = resolveAddress(address);
  if (!url) return;
  if (isAppAddress(url)) showPage(url, replace);
  else openExternalUrl(url.href);
}
