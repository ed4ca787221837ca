import { type ReactNode, Suspense, useLayoutEffect, useRef } from 'react';
import type { AppRoute } from '../core/appRoute';
import { routeRequiresAuth } from '../core/routes/routeAccess';
import { useTranslation } from '../text';
import { FailureState, failureText } from '../ui';
import { HomeScreen } from './home/HomeScreen';
import { LoadingPage } from './LoadingPage';
import { SignedInWorkspace } from './main/SignedInWorkspace';
import { ScreenBoundary } from './ScreenBoundary';
import { AccountScreen, AuthScreen, PluginLibraryPage, PublicPageHost, SettingsScreen } from './screens';
import { startPlugin } from './startPlugin';
import type { SessionState } from './useDesktopSession';

/** The sign-in pages, and the form that each begins with. */
const SIGN_IN_PAGES: ReadonlyMap<string, 'login' | 'signup' | 'forgot'> = new Map([
  ['/auth/login', 'login'],
  ['/auth/create', 'signup'],
  ['/auth/password/find', 'forgot'],
]);

export function isSignInPage(route: AppRoute): boolean {
  return route.name === 'public' && SIGN_IN_PAGES.has(route.pathname);
}

type ShellContentProps = SessionState & { route: AppRoute; refetch(): Promise<unknown> };

/** The page of the route, for whoever is signed in or not. */
export function ShellContent(props: ShellContentProps) {
  const content = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: every page begins at its top.
  useLayoutEffect(() => {
    const scroller = content.current?.parentElement;
    if (scroller) scroller.scrollTop = 0;
  }, [props.route]);
  return (
    <div ref={content} className="quorvel-local-workspace">
      <ScreenBoundary route={props.route}>
        <Suspense fallback={<LoadingPage />}>{chooseScreen(props)}</Suspense>
      </ScreenBoundary>
    </div>
  );
}

function chooseScreen({ route, refetch, ...session }: ShellContentProps): ReactNode {
  const { phase } = session;
  const signedIn = phase === 'signedIn';
  const withoutSession =
    session.phase === 'failed' ? <SessionFailure error={session.error} onRetry={refetch} /> : <LoadingPage />;

  if (!signedIn && routeRequiresAuth(route)) return withoutSession;
  if (route.name === 'public' && !isSignInPage(route)) {
    return <PublicPageHost pathname={route.pathname} search={route.search} />;
  }
  if (route.name === 'account' && route.tab === 'pricing') return <AccountScreen tab="pricing" />;
  if (route.name === 'global' && route.section === 'settings') return <SettingsScreen />;
  if (route.name === 'global' && route.section === 'library' && !signedIn) {
    return <PluginLibraryPage onStart={startPlugin} />;
  }
  // On a sign-in page somebody who is signed in is on the way to another one.
  if (phase === 'loading' || phase === 'failed' || (signedIn && isSignInPage(route))) return withoutSession;
  if (signedIn) {
    return route.name === 'account' ? <AccountScreen tab={route.tab} /> : <SignedInWorkspace home={<HomeScreen />} />;
  }
  const page = route.name === 'public' ? route.pathname : '/auth/login';
  return <AuthScreen key={page} initialScreen={SIGN_IN_PAGES.get(page)} />;
}

function SessionFailure({ error, onRetry }: { error: unknown; onRetry(): Promise<unknown> }) {
  const { t } = useTranslation();
  return <FailureState message={failureText(error)} retryLabel={t('projects.retry')} onRetry={() => void onRetry()} />;
}
