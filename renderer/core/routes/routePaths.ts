// Routes as text. The canonical form begins with "/local"; the address bar shows the same path without it. Reading never
// fails: an address that names no screen of the application is a public page, which says so itself.
import { type AppRoute, type GlobalSection, WORKSPACE_TABS } from '../appRoute';
import { ACCOUNT_PATHS, APP_PATHS, routeForAppPath } from './appPaths';

const SECTIONS: readonly GlobalSection[] = ['queue', 'settings', 'library'];

/** The web site's page of one plugin, which the application shows in its library. */
export const WEB_PLUGIN_PATH = /^\/plugin\/[0-9]+$/;

export function parseLocalRoute(path: string, query: string): AppRoute {
  const [root, screen = 'home', ...rest] = path.split('/').filter(Boolean);
  if (root !== 'local') return { name: 'projects' };
  if (screen === 'home' || screen === 'recents') return { name: screen };
  const section = SECTIONS.find((name) => name === screen);
  if (section) return { name: 'global', section };
  if (screen === 'projects' && rest.length > 0) return parseProjectRoute(rest, query) ?? { name: 'projects' };
  return { name: 'projects' };
}

function parseProjectRoute([project = '', page, channel]: string[], query: string): AppRoute | null {
  const projectId = decodeSegment(project);
  if (projectId === null) return null;
  if (page === 'channels' && channel) {
    const workChannelId = decodeSegment(channel);
    return workChannelId === null ? null : { name: 'workchannel', projectId, workChannelId };
  }
  const values = new URLSearchParams(query);
  const category = values.get('category');
  const pluginType = values.get('plugin');
  return {
    name: 'project',
    projectId,
    tab: page === 'settings' ? 'settings' : 'overview',
    workspaceTab: WORKSPACE_TABS.find((tab) => tab === category) ?? '2d',
    ...(pluginType !== null && { pluginType }),
  };
}

function decodeSegment(segment: string): string | null {
  try {
    return decodeURIComponent(segment);
  } catch {
    return null;
  }
}

export function routeToLocalPath(route: AppRoute): string {
  switch (route.name) {
    case 'public':
      return route.search ? `${route.pathname}?${route.search}` : route.pathname;
    case 'workchannel':
      return `/local/projects/${encodeURIComponent(route.projectId)}/channels/${encodeURIComponent(route.workChannelId)}`;
    case 'project': {
      const query = new URLSearchParams({ category: route.workspaceTab });
      if (route.pluginType !== undefined) query.set('plugin', route.pluginType);
      return `/local/projects/${encodeURIComponent(route.projectId)}${route.tab === 'settings' ? '/settings' : ''}?${query}`;
    }
    case 'global':
      return `/local/${route.section}`;
    case 'account':
      return ACCOUNT_PATHS[route.tab === 'validation' ? 'settings' : route.tab];
    default:
      return `/local/${route.name}`;
  }
}

export function parseBrowserPath(pathname: string, query: string): AppRoute {
  if (WEB_PLUGIN_PATH.test(pathname)) return { name: 'global', section: 'library' };
  // The library has an address of its own; this one is the public catalogue.
  const known = pathname === APP_PATHS.plugins ? null : routeForAppPath(pathname);
  if (known) return known;
  if (/^\/(projects\/.*|recents|library|queue|settings)$/.test(pathname))
    return parseLocalRoute(`/local${pathname}`, query);
  return { name: 'public', pathname, search: query.replace(/^\?/, '') };
}

export function routeToBrowserPath(route: AppRoute): string {
  if (route.name === 'public') return routeToLocalPath(route);
  return route.name === 'home' ? '/' : routeToLocalPath(route).replace(/^\/local/, '');
}

/** The key of the sidebar's destination that is active on a route. */
export function routeNavKey(route: AppRoute): string {
  if (route.name === 'account' && route.tab === 'pricing') return ACCOUNT_PATHS.pricing;
  if (route.name === 'global') return route.section;
  return route.name === 'public' ? route.pathname : route.name;
}
