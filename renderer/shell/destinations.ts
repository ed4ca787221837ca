// Where the sidebar leads, and how the top bar calls each page.
import type { AppRoute } from '../core/appRoute';
import { navigateTo } from '../core/routes/navigateTo';
import { NavigationStore } from '../core/routes/navigationStore';
import { routeNavKey } from '../core/routes/routePaths';

type Go = () => void;

const shellDestinations: ReadonlyMap<string, { labelKey: string; go: Go }> = new Map([
  ['home', { labelKey: 'nav.home', go: () => NavigationStore.getState().goHome() }],
  ['recents', { labelKey: 'nav.recents', go: () => NavigationStore.getState().goRecents() }],
  ['projects', { labelKey: 'nav.projects', go: () => NavigationStore.getState().goProjects() }],
  ['library', { labelKey: 'nav.library', go: () => NavigationStore.getState().openGlobal('library') }],
  ['queue', { labelKey: 'nav.queue', go: () => NavigationStore.getState().openGlobal('queue') }],
  ['settings', { labelKey: 'nav.settings', go: () => NavigationStore.getState().openGlobal('settings') }],
]);

/** The labels are Korean source texts. */
const PUBLIC_NAV_ITEMS = [
  { path: '/plugin', label: '플러그인' },
  { path: '/pricing', label: '가격' },
  { path: '/notice', label: '공지사항' },
  { path: '/contact', label: '고객 문의' },
] as const;

const publicNavItemOf = (navKey: string) =>
  PUBLIC_NAV_ITEMS.find(({ path }) => navKey === path || navKey.startsWith(`${path}/`));

const LABEL_BY_SEGMENT: ReadonlyMap<string, string> = new Map([
  ['showcase', '쇼케이스'],
  ['notice', '공지사항'],
  ['contact', '고객 문의'],
  ['docs', '문서'],
  ['plugin', '라이브러리'],
  ['pricing', '가격'],
  ['activity', '작업 현황'],
  ['projects', '프로젝트'],
  ['mypage', '마이페이지'],
  ['auth', '로그인'],
  ['payment', '결제'],
  ['checkout', '결제'],
  ['leave', '회원 탈퇴'],
]);

interface PublicPageLabel {
  /** A Korean source text. */
  label: string;
  /** The list that the page belongs to. */
  listPath?: string;
}

export function publicPageLabel(pathname: string): PublicPageLabel | null {
  const path = pathname.replace(/\/+$/, '') || '/';
  const label = LABEL_BY_SEGMENT.get(path.split('/')[1] ?? '');
  if (!label) return null;
  return /^\/notice\/[^/]+$/.test(path) ? { label, listPath: '/notice' } : { label };
}

interface Translators {
  /** Of catalogue keys. */
  t(key: string): string;
  /** Of Korean source texts. */
  translate(text: string): string;
}

export function pageTitle(route: AppRoute, { t, translate }: Translators): string {
  const navKey = routeNavKey(route);
  const label = route.name === 'public' ? publicPageLabel(route.pathname)?.label : undefined;
  if (label) return translate(label);
  if (navKey === 'account') return t('account.myPage');
  const destination = shellDestinations.get(navKey);
  if (destination) return t(destination.labelKey);
  const publicItem = publicNavItemOf(navKey);
  return publicItem ? translate(publicItem.label) : t('nav.home');
}

/**
 * What the window is called while a screen shows that has no name of its own. The top bar calls a project and an unknown page
 * "Home".
 */
export function screenName(route: AppRoute, translators: Translators): string {
  if (route.name === 'project' || route.name === 'workchannel') return translators.t('nav.projects');
  return route.name === 'public' && !publicPageLabel(route.pathname) ? 'QUORVEL' : pageTitle(route, translators);
}

/** Of an entry of the sidebar, by its id. */
export function sidebarDestination(itemId: string, route: AppRoute): { active: boolean; go: Go } {
  const key = itemId === 'activity' ? 'queue' : itemId;
  const publicPath = itemId === 'library' ? '/plugin' : `/${itemId}`;
  const navKey = routeNavKey(route);
  return {
    active:
      navKey === key ||
      (itemId === 'projects' && route.name === 'project') ||
      publicNavItemOf(navKey)?.path === publicPath,
    go: shellDestinations.get(key)?.go ?? (() => navigateTo(publicPath)),
  };
}
