import type { AppRoute } from '../core/appRoute';
import type { SessionState } from './useDesktopSession';

type SignInForm = 'login' | 'signup' | 'forgot';

/** The sign-in pages, and the form that each begins with. */
const SIGN_IN_PAGES: ReadonlyMap<string, SignInForm> = new Map([
  ['/auth/login', 'login'],
  ['/auth/create', 'signup'],
  ['/auth/password/find', 'forgot'],
]);

const formOf = (route: AppRoute) => (route.name === 'public' ? SIGN_IN_PAGES.get(route.pathname) : undefined);

export const isSignInPage = (route: AppRoute) => formOf(route) !== undefined;

/** The form that stands in place of the screen. Without an account that is also the home page's. */
export function shownSignInForm(route: AppRoute, phase: SessionState['phase']): SignInForm | undefined {
  if (phase !== 'signedOut') return undefined;
  return route.name === 'home' ? 'login' : formOf(route);
}
