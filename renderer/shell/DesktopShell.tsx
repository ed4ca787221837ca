// The one top-level screen: it lives as long as an account is signed in, or as nobody is.
import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { useCreditBalance, useSubscriptionOverview } from '../account/pages/accountQueries';
import { guardedLeave, guardedNavigate, hasUnsavedWork } from '../core/guards/guardedNavigate';
import { hasUnsavedDrafts } from '../core/guards/unsavedDrafts';
import { navigateTo } from '../core/routes/navigateTo';
import { NavigationStore } from '../core/routes/navigationStore';
import { loginPathWithRedirect, routeRequiresAuth, sanitizeRedirect } from '../core/routes/routeAccess';
import { routeToBrowserPath } from '../core/routes/routePaths';
import { useHistorySync } from '../core/routes/useHistorySync';
import { ScreenNameStore } from '../core/screenName';
import { useServices } from '../core/services';
import { PluginStartStore } from '../projects/model/dialogStores';
import { formatCredits, useSourceText, useTranslation, useUiLanguage } from '../text';
import { pageTitle, publicPageLabel, screenName, sidebarDestination } from './destinations';
import { AccountMenu } from './frame/AccountMenu';
import { AppFrame } from './frame/AppFrame';
import { SidebarBrand } from './frame/SidebarBrand';
import { SidebarNavigation, SignInItem } from './frame/SidebarNavigation';
import { TextFieldMenu } from './frame/TextFieldMenu';
import { useCreditBalanceSync } from './main/useCreditBalanceSync';
import { useGenerationStream } from './main/useGenerationStream';
import { SessionEndNotice } from './prompts/SessionEndNotice';
import { ShellContent } from './ShellContent';
import { isSignInPage } from './signInPages';
import { UpdateAvailableButton } from './update/UpdateAvailableButton';
import { type SessionState, useDesktopProfile, useDesktopSession } from './useDesktopSession';
import { useScreenChange } from './useScreenChange';

export function DesktopShell() {
  // First: the other effects look at the route, which it reads from the address.
  useHistorySync();
  const session = useDesktopSession();
  useSignInRedirects(session);
  const signedIn = session.phase === 'signedIn';
  useGenerationStream(signedIn);
  useCreditBalanceSync(signedIn);
  useUnloadGuard();

  const route = NavigationStore((state) => state.route);
  const [collapsed, setCollapsed] = useState(false);
  const { t } = useTranslation();
  const translate = useSourceText();

  const content = useRef<HTMLElement>(null);
  const ownName = ScreenNameStore((state) => state.name);
  const name = ownName ?? screenName(route, { t, translate });
  useScreenChange(content, route, name);

  const listPath = route.name === 'public' ? publicPageLabel(route.pathname)?.listPath : undefined;
  return (
    <AppFrame
      platform="desktop"
      collapsed={collapsed}
      canvas={route.name === 'project'}
      label={pageTitle(route, { t, translate })}
      content={content}
      contentLabel={name}
      skipLabel={t('nav.skipToContent')}
      backAction={
        listPath
          ? { label: translate('목록으로'), onClick: () => guardedNavigate(() => navigateTo(listPath)) }
          : undefined
      }
      notice={<SessionEndNotice />}
      sidebar={
        <SidebarNavigation
          brand={
            <SidebarBrand
              collapsed={collapsed}
              onToggle={() => setCollapsed(!collapsed)}
              onHome={() => guardedNavigate(() => NavigationStore.getState().goHome())}
              homeLabel={t('nav.home')}
              toggleLabel={t(collapsed ? 'nav.expandSidebar' : 'nav.collapseSidebar')}
            />
          }
          beforeSettings={<UpdateAvailableButton collapsed={collapsed} />}
          account={<AccountArea state={session} collapsed={collapsed} />}
          authenticated={signedIn}
          collapsed={collapsed}
          translate={translate}
          destination={(itemId) => {
            const { active, go } = sidebarDestination(itemId, route);
            return {
              active,
              // The change of route asks about unsaved work; the page that is open already doesn't.
              render: (control) => <button type="button" {...control} onClick={go} />,
            };
          }}
        />
      }
    >
      <ShellContent route={route} {...session} />
      <TextFieldMenu />
    </AppFrame>
  );
}

/** To the sign-in page where a page needs an account, and from there to where the person wanted to go. */
function useSignInRedirects({ phase }: SessionState): void {
  const route = NavigationStore((state) => state.route);
  useLayoutEffect(() => {
    if (phase === 'signedOut' && routeRequiresAuth(route)) {
      navigateTo(loginPathWithRedirect(routeToBrowserPath(route)), true);
    }
    // Leaving the sign-in page drops the plugin start that it was for.
    if (phase === 'signedOut' && !isSignInPage(route)) PluginStartStore.getState().close();
    if (phase === 'signedIn' && route.name === 'public' && isSignInPage(route)) {
      navigateTo(sanitizeRedirect(new URLSearchParams(route.search).get('redirect')), true);
    }
  }, [phase, route]);
}

/** Closing the window with unsaved work: the browser asks whether to stay or leave. */
function useUnloadGuard(): void {
  useEffect(() => {
    const askFirst = (event: BeforeUnloadEvent) => {
      if (!hasUnsavedWork() && !hasUnsavedDrafts()) return;
      event.preventDefault();
      event.returnValue = '';
    };
    window.addEventListener('beforeunload', askFirst);
    return () => window.removeEventListener('beforeunload', askFirst);
  }, []);
}

interface AccountAreaProps {
  state: SessionState;
  collapsed: boolean;
}

function AccountArea({ state: { phase, session }, collapsed }: AccountAreaProps) {
  const { auth } = useServices();
  const [open, setOpen] = useState(false);
  const isLookedAt = phase === 'signedIn' && open;
  const profile = useDesktopProfile(isLookedAt);
  const balance = useCreditBalance(isLookedAt).data;
  const subscription = useSubscriptionOverview(isLookedAt).data;
  const language = useUiLanguage();
  const translate = useSourceText();

  if (phase === 'loading') return null;
  if (!session) {
    return (
      <SignInItem
        collapsed={collapsed}
        label={translate('로그인')}
        renderControl={(control) => (
          <button type="button" {...control} onClick={() => guardedNavigate(() => navigateTo('/auth/login'))} />
        )}
      />
    );
  }
  const openAccount = (tab: 'settings' | 'pricing') => () =>
    guardedNavigate(() => NavigationStore.getState().openAccount(tab));
  return (
    <AccountMenu
      name={session.displayName || session.email || ''}
      avatar={profile?.avatarUrl}
      collapsed={collapsed}
      open={open}
      onOpenChange={setOpen}
      plan={subscription === undefined ? '—' : (subscription?.planType ?? 'free').toUpperCase()}
      credits={formatCredits(balance?.available_credits, language, 'balance')}
      labels={{
        account: translate('마이페이지'),
        plan: translate('현재 플랜'),
        credits: translate('크래딧 잔량'),
        pricing: translate('플랜 및 가격'),
        signOut: translate('로그아웃'),
        error: translate('로그아웃에 실패했습니다.'),
      }}
      onAccount={openAccount('settings')}
      onPricing={openAccount('pricing')}
      guardSignOut={guardedLeave}
      onSignOut={async () => {
        await auth.signOut();
        NavigationStore.getState().goHome();
      }}
    />
  );
}
