// Runs in the page's own world, after isolatedWorld.ts and before any script of the page.
import type { WindowSettings } from '../pageWorlds';
import { installDesktopObject } from './desktopObject';

declare const windowSettings: WindowSettings;

if (window === window.top && windowSettings.bridge) installDesktopObject();
if (window === window.top && windowSettings.refusesWindows) {
  // A click on a link with a new-window target is refused without opening anything.
  window.open = (url, target) => {
    const link = document.createElement('a');
    link.href = String(url ?? 'about:blank');
    link.target = target || '_blank';
    link.style.display = 'none';
    document.documentElement.append(link);
    link.click();
    link.remove();
    return null;
  };
}
