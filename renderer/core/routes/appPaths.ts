import type { AccountTab, AppRoute } from '../appRoute';

export const APP_PATHS = { home: '/', projects: '/projects', plugins: '/plugin' } as const;

/** The service's web site has the same pages at the same paths. The validation tab has no path of its own. */
export const ACCOUNT_PATHS = {
  settings: '/mypage/setting',
  subscription: '/mypage/subscription',
  credits: '/mypage/credits',
  password: '/auth/password/change',
  withdrawal: '/leave',
  pricing: '/pricing',
} as const satisfies Record<Exclude<AccountTab, 'validation'>, string>;

const ROUTE_BY_APP_PATH = new Map<string, AppRoute>([
  [APP_PATHS.home, { name: 'home' }],
  [APP_PATHS.projects, { name: 'projects' }],
  [APP_PATHS.plugins, { name: 'global', section: 'library' }],
  ...Object.entries(ACCOUNT_PATHS).map(([tab, path]): [string, AppRoute] => [
    path,
    { name: 'account', tab: tab as AccountTab },
  ]),
]);

/** A new record with every call, since a new record is what counts as a change of route. */
export function routeForAppPath(path: string): AppRoute | null {
  const route = ROUTE_BY_APP_PATH.get(path);
  return route ? { ...route } : null;
}
