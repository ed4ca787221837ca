// Addresses of the plugins' icons and thumbnails, and the order in which they are tried.
import { pluginMediaPath } from './sharedAssets';

type PluginMediaKind = 'icon' | 'thumbnail';
export type MediaAttempt = 'primary' | 'altExt' | 'fallback';

export function pluginIconPath(pluginType: string, ext = 'png'): string {
  return pluginMediaPath('icons', pluginType, ext);
}

export function pluginThumbnailPath(pluginType: string, ext = 'png'): string {
  return pluginMediaPath('thumbnails', pluginType, ext);
}

/** After "fallback" there is nothing left to load: the category glyph is drawn. */
export function nextMediaAttempt(attempt: MediaAttempt): MediaAttempt {
  return attempt === 'primary' ? 'altExt' : 'fallback';
}

export function pluginMediaSource(
  kind: PluginMediaKind,
  pluginType: string,
  attempt: MediaAttempt,
  ext = 'png',
): string | null {
  if (attempt === 'fallback') return null;
  const path = kind === 'icon' ? pluginIconPath : pluginThumbnailPath;
  return path(pluginType, attempt === 'altExt' ? 'webp' : ext);
}

/** Pages under "/local" find the application's own files beside the site's. */
export function desktopAssetPath(path: string): string {
  return window.location.pathname.startsWith('/local') ? `/desktop-assets/${path}` : path;
}
