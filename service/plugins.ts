// The plugin catalogue; open to everybody.
import { Hono } from 'hono';
import { positiveId, refuse, type ServiceEnv } from './http';
import { type Language, languageOf } from './language';
import { optional } from './manner';
import { pluginCatalog } from './pluginCatalog';
import type { ServiceState } from './state';

/**
 * Ids aren't stored with the plugins: each is this number plus the position in pluginCatalog.
 */
const FIRST_ID = 1;

/**
 * The origin is a function because it is asked anew for each catalogue, so it needn't be known yet
 * when the routes are set up.
 */
export function pluginsApi({ manner }: ServiceState, origin: () => string): Hono<ServiceEnv> {
  const api = new Hono<ServiceEnv>();

  const catalogue = (language: Language) =>
    pluginCatalog.map((plugin, index) => ({
      id: FIRST_ID + index,
      title: plugin.title[language],
      pluginKey: plugin.pluginKey,
      description: plugin.description[language],
      iconUrl: `${origin()}/files/plugins/${plugin.pluginKey}/icon.svg`,
      bannerUrl: `${origin()}/files/plugins/${plugin.pluginKey}/banner.webp`,
      defaultImageUrl: `${origin()}/files/plugins/${plugin.pluginKey}/banner.webp`,
      category: plugin.category,
      pluginTypeId: undefined,
      creditPrice: { items: undefined, ...plugin.creditPrice },
      sortNum: optional(manner, index + 1),
    }));

  api.get('/plugins', (c) => {
    const category = c.req.query('category');
    // A missing or empty category lets everything through; an unknown one gives an empty list, not
    // an error.
    const plugins = catalogue(languageOf(c)).filter((plugin) => !category || plugin.category === category);
    return c.json({ plugins, totalCount: optional(manner, plugins.length) });
  });

  // The pattern admits digits only, so a path such as /plugins/abc doesn't reach this handler.
  api.get('/plugins/:id{[0-9]+}', (c) => {
    const id = positiveId(c.req.param('id'));
    const plugin =
      catalogue(languageOf(c)).find((offered) => offered.id === id) ?? refuse(404, 'There is no such plugin.');
    return c.json({ ...plugin, detailGuide: { input: [], output: [] } });
  });

  return api;
}
