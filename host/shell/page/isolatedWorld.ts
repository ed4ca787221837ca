// Runs in every document of a window, in a world of its own, before any script of the page.
import { HOST_BINDING, type WindowSettings, type WorldMessage } from '../pageWorlds';
import { openBridge } from './bridge';
import { applyWindowRules } from './windowRules';

declare const windowSettings: WindowSettings;

// Frames inside the page get nothing.
if (window === window.top) {
  const binding = (globalThis as unknown as Record<string, (text: string) => void>)[HOST_BINDING];
  const tellHost = (message: WorldMessage) => binding?.(JSON.stringify(message));
  applyWindowRules(windowSettings, tellHost);
  if (windowSettings.bridge) openBridge(tellHost);
}
