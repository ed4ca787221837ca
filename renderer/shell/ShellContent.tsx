import { type ReactNode, useLayoutEffect, useRef } from 'react';
import { SettingsScreen } from '../account/pages/language/SettingsScreen';
import { AuthScreen } from '../account/signIn/AuthScreen';
import type { AppRoute } from '../core/appRoute';
import { routeRequiresAuth } from '../core/routes/routeAccess';
import { PluginLibraryPage } from '../projects/library/PluginLibraryPage';
import { useTranslation } from '../text';
import { ContentState, FailureState, lazyWorkspace } from '../ui';
import { HomeScreen } from './home/HomeScreen';
import { SignedInWorkspace } from './main/SignedInWorkspace';
import { ScreenBoundary } from './ScreenBoundary';
import { isSignInPage, shownSignInForm } from './signInPages';
import { startPlugin } from './startPlugin';
import type { SessionState } from './useDesktopSession';

const AccountScreen = lazyWorkspace(
  async () => (await import('../account/pages/AccountScreen')).AccountScreen,
  <LoadingPage />,
);
const PublicPageHost = lazyWorkspace(
  async () => (await import('./main/PublicPageHost')).PublicPageHost,
  <LoadingPage />,
);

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
      <ScreenBoundary route={props.route}>{chooseScreen(props)}</ScreenBoundary>
    </div>
  );
}

function chooseScreen({ route, refetch, ...session }: ShellContentProps): ReactNode {
  const { phase } = session;
  const signedIn = phase === 'signedIn';
  const withoutSession = session.phase === 'failed' ? <SessionFailure onRetry={refetch} /> : <LoadingPage />;

  if (!signedIn && routeRequiresAuth(route)) return withoutSession;
  if (route.name === 'public' && !isSignInPage(route)) {
    return <PublicPageHost pathname={route.pathname} search={route.search} />;
  }
  if (route.name === 'account' && route.tab === 'pricing') return <AccountScreen tab="pricing" />;
  if (route.name === 'global' && route.section === 'settings') return <SettingsScreen />;
  if (route.name === 'global' && route.section === 'library' && !signedIn) {
    return <PluginLibraryPage onStart={startPlugin} />;
  }
  // Signed-in people are being redirected from a sign-in page.
  if (phase === 'loading' || phase === 'failed' || (signedIn && isSignInPage(route))) return withoutSession;
  if (signedIn) {
    return route.name === 'account' ? <AccountScreen tab={route.tab} /> : <SignedInWorkspace home={<HomeScreen />} />;
  }
  const form = shownSignInForm(route, phase);
  return <AuthScreen key={form} initialScreen={form} />;
}

function SessionFailure({ onRetry }: { onRetry(): Promise<unknown> }) {
  const { t } = useTranslation();
  return (
    <FailureState message={t('auth.signInFailed')} retryLabel={t('projects.retry')} onRetry={() => void onRetry()} />
  );
}

/** Shows only when the wait is long enough to be noticed. */
function LoadingPage() {
  const { t } = useTranslation();
  return (
    <div className="quorvel-loading-page">
      <ContentState state="loading" message={t('common.loading')} />
    </div>
  );
}
