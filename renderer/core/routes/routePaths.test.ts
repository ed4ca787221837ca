// @vitest-environment node
import { describe, expect, it } from 'vitest';
import type { AppRoute } from '../appRoute';
import { parseBrowserPath, parseLocalRoute, routeNavKey, routeToBrowserPath, routeToLocalPath } from './routePaths';

const project = { name: 'project', projectId: 'prj_1', tab: 'overview', workspaceTab: '2d' } as const;

function readAddress(address: string): AppRoute {
  const [path = '', query] = address.split('?');
  return parseBrowserPath(path, query === undefined ? '' : `?${query}`);
}

describe('the address bar', () => {
  it.each<[string, AppRoute]>([
    ['/', { name: 'home' }],
    ['/projects', { name: 'projects' }],
    ['/recents', { name: 'recents' }],
    ['/queue', { name: 'global', section: 'queue' }],
    ['/settings', { name: 'global', section: 'settings' }],
    ['/library', { name: 'global', section: 'library' }],
    ['/projects/prj_1?category=2d', project],
    [
      '/projects/prj_1/settings?category=3d&plugin=three_d.ai_maker',
      { ...project, tab: 'settings', workspaceTab: '3d', pluginType: 'three_d.ai_maker' },
    ],
    ['/projects/a%2Fb%20c/channels/wc%3F1', { name: 'workchannel', projectId: 'a/b c', workChannelId: 'wc?1' }],
    ['/mypage/setting', { name: 'account', tab: 'settings' }],
    ['/auth/password/change', { name: 'account', tab: 'password' }],
    ['/pricing', { name: 'account', tab: 'pricing' }],
    ['/notice?page=2', { name: 'public', pathname: '/notice', search: 'page=2' }],
    ['/plugin', { name: 'public', pathname: '/plugin', search: '' }],
    ['/local/projects', { name: 'public', pathname: '/local/projects', search: '' }],
  ])('shows %s and reads it back', (address, route) => {
    expect(readAddress(address)).toEqual(route);
    expect(routeToBrowserPath(route)).toBe(address);
  });

  it.each<[string, AppRoute]>([
    ['/plugin/42', { name: 'global', section: 'library' }],
    ['/plugin/42x', { name: 'public', pathname: '/plugin/42x', search: '' }],
    ['/projects/prj_1', project],
    ['/projects/prj_1/channels?category=4d', project],
    ['/projects/prj_1/files?plugin=', { ...project, pluginType: '' }],
    ['/projects/%E0', { name: 'projects' }],
    ['/projects/prj_1/channels/%E0', { name: 'projects' }],
    ['/projectsx', { name: 'public', pathname: '/projectsx', search: '' }],
  ])('makes the best of %s', (address, route) => {
    expect(readAddress(address)).toEqual(route);
  });
});

it('writes canonical paths under /local', () => {
  expect(routeToLocalPath({ name: 'home' })).toBe('/local/home');
  expect(routeToLocalPath({ name: 'account', tab: 'validation' })).toBe('/mypage/setting');
  expect(parseLocalRoute('/local', '')).toEqual({ name: 'home' });
  expect(parseLocalRoute('/elsewhere/home', '')).toEqual({ name: 'projects' });
});

it('names the destination of the sidebar', () => {
  expect(['/pricing', '/leave', '/queue', '/notice/4', '/projects/prj_1'].map(readAddress).map(routeNavKey)).toEqual([
    '/pricing',
    'account',
    'queue',
    '/notice/4',
    'project',
  ]);
});
