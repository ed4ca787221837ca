// Which screens need a signed-in account, and the way to the sign-in page and back.
import type { AppRoute } from '../appRoute';
import { isAppAddress, resolveAddress } from './appAddress';
import { routeToBrowserPath } from './routePaths';

const PROTECTED_PATH_PREFIXES = [
  '/mypage',
  '/projects',
  '/activity',
  '/local',
  '/recents',
  '/queue',
  '/leave',
  '/payment',
  '/auth/password/change',
  '/auth/native',
];

function isPathUnder(path: string, prefix: string): boolean {
  return path === prefix || path.startsWith(`${prefix}/`);
}

function isProtectedPath(path: string): boolean {
  return PROTECTED_PATH_PREFIXES.some((prefix) => isPathUnder(path, prefix));
}

export function routeRequiresAuth(route: AppRoute): boolean {
  if (route.name === 'account') return route.tab !== 'pricing';
  const [path = ''] = routeToBrowserPath(route).split('?');
  return isProtectedPath(path);
}

/** The sign-in page that leads on to `path`. */
export function loginPathWithRedirect(path: string): string {
  return `/auth/login?${new URLSearchParams({ redirect: path })}`;
}

/**
 * Where to go after signing in. The value comes from the address, which anybody may have written: what isn't plainly a
 * page of the application, or leads back to signing in, becomes the home page.
 */
export function sanitizeRedirect(value: string | null | undefined): string {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: browsers drop some of them, which would hide a second slash.
  if (!value?.startsWith('/') || value.startsWith('//') || /[\\\u0000-\u0020]/.test(value)) return '/';
  const url = resolveAddress(value);
  if (!url || !isAppAddress(url)) return '/';
  // Removing dot segments can uncover two slashes at the start, and those would name another site.
  if (url.pathname.startsWith('//') || isPathUnder(url.pathname, '/auth')) return '/';
  return url.pathname + url.search;
}
