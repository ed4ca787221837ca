// @vitest-environment node
import { expect, it } from 'vitest';
import type { AppRoute } from '../appRoute';
import { loginPathWithRedirect, routeRequiresAuth, sanitizeRedirect } from './routeAccess';

it.each([
  ['/recents', '/recents'],
  ['/projects/prj_1?category=3d&plugin=three_d.ai_maker#top', '/projects/prj_1?category=3d&plugin=three_d.ai_maker'],
  ['/authors', '/authors'],
  [null, '/'],
  ['', '/'],
  ['projects', '/'],
  ['https://evil.example', '/'],
  ['//evil.example', '/'],
  ['/\\evil.example', '/'],
  ['/\t/evil.example', '/'],
  ['/.//evil.example', '/'],
  ['/a/..//evil.example', '/'],
  ['/%2e//evil.example', '/'],
  ['/auth', '/'],
  ['/auth/login?redirect=/projects', '/'],
  ['/projects/../auth/login', '/'],
])('after signing in, %j leads to %s', (value, path) => {
  expect(sanitizeRedirect(value)).toBe(path);
});

it('leads through the sign-in page and back to the same address', () => {
  const path = loginPathWithRedirect('/projects/a b?category=3d&plugin=x');
  expect(path).toBe('/auth/login?redirect=%2Fprojects%2Fa+b%3Fcategory%3D3d%26plugin%3Dx');
});

it.each<[boolean, AppRoute[]]>([
  [
    true,
    [
      { name: 'projects' },
      { name: 'recents' },
      { name: 'project', projectId: 'prj_1', tab: 'overview', workspaceTab: '2d' },
      { name: 'workchannel', projectId: 'prj_1', workChannelId: 'wc_1' },
      { name: 'global', section: 'queue' },
      { name: 'account', tab: 'validation' },
      { name: 'account', tab: 'withdrawal' },
      { name: 'public', pathname: '/local/projects', search: '' },
    ],
  ],
  [
    false,
    [
      { name: 'home' },
      { name: 'global', section: 'settings' },
      { name: 'global', section: 'library' },
      { name: 'account', tab: 'pricing' },
      { name: 'public', pathname: '/auth/login', search: 'redirect=%2Fprojects' },
      { name: 'public', pathname: '/projectsx', search: '' },
    ],
  ],
])('needs an account: %s', (expected, routes) => {
  expect(routes.map(routeRequiresAuth)).toEqual(routes.map(() => expected));
});
