// @vitest-environment node
import { expect, it } from 'vitest';
import type { AppRoute } from '../core/appRoute';
import { pageTitle, publicPageLabel, sidebarDestination } from './destinations';

const page = (pathname: string): AppRoute => ({ name: 'public', pathname, search: '' });
const ids = ['home', 'library', 'projects', 'activity', 'pricing', 'notice', 'contact', 'settings'];
const translators = { t: (key: string) => key, translate: (text: string) => text };

it.each<[AppRoute, string | undefined, string]>([
  [{ name: 'home' }, 'home', 'nav.home'],
  [{ name: 'recents' }, undefined, 'nav.recents'],
  [{ name: 'project', projectId: 'prj_1', tab: 'overview', workspaceTab: '2d' }, 'projects', 'nav.home'],
  [{ name: 'global', section: 'library' }, 'library', 'nav.library'],
  [{ name: 'global', section: 'queue' }, 'activity', 'nav.queue'],
  [{ name: 'global', section: 'settings' }, 'settings', 'nav.settings'],
  [{ name: 'account', tab: 'pricing' }, 'pricing', '가격'],
  [{ name: 'account', tab: 'credits' }, undefined, 'account.myPage'],
  [page('/plugin/2d'), 'library', '라이브러리'],
  [page('/notice/12'), 'notice', '공지사항'],
  [page('/nowhere'), undefined, 'nav.home'],
])('marks and names the page of %o', (route, marked, title) => {
  expect(ids.filter((id) => sidebarDestination(id, route).active)).toEqual(marked ? [marked] : []);
  expect(pageTitle(route, translators)).toBe(title);
});

it('leads back from one notice to the list', () => {
  expect(publicPageLabel('/notice/12/')).toEqual({ label: '공지사항', listPath: '/notice' });
  expect(publicPageLabel('/notice/')).toEqual({ label: '공지사항' });
});
