// What the plugin library offers, by the server's names of the categories.
import type { UiLanguage } from '../../text';
import type { CatalogPluginSummary, PluginCatalog } from '../model/pluginCatalog';
import { type PluginDefinition, serverCategoryOf } from '../model/pluginDefinition';
import { localPluginDescription, localPluginName } from './pluginTexts';

export const LIBRARY_CATEGORY_FILTERS = [
  { labelKey: 'library.categoryAll', value: '' },
  { labelKey: 'library.categoryGameDesign', value: 'GAME_DESIGN' },
  { labelKey: 'library.category2d', value: 'IMAGE_GENERATION' },
  { labelKey: 'library.category3d', value: 'THREE_DIMENSION_GENERATION' },
  { labelKey: 'library.categoryVibeCoding', value: 'VIBE_CODING_AGENT' },
  { labelKey: 'library.categorySound', value: 'SOUND_GENERATION' },
] as const;

type Translate = (key: string) => string;

/** Editors that run on this computer and need no catalogue. */
export const isAuthoringPlugin = ({ manifest }: PluginDefinition) => manifest.pluginKind === 'authoring';

export const isStartable = ({ availability }: PluginDefinition) =>
  availability === 'available' || availability === 'experimental';

/** The service's catalogue; without a service, the plugins that the application knows. */
export async function listLibraryPlugins(
  plugins: PluginCatalog,
  language: UiLanguage,
  t: Translate,
): Promise<CatalogPluginSummary[]> {
  if (plugins.listCatalog) return plugins.listCatalog(language);
  const offered = (await plugins.list(language)).filter((plugin) => !isAuthoringPlugin(plugin));
  return offered.map((plugin, index) => ({
    // Negative, so that none equals an id of the service.
    id: -(index + 1),
    pluginKey: plugin.pluginType,
    pluginType: isStartable(plugin) ? plugin.pluginType : null,
    title: localPluginName(plugin, t),
    description: localPluginDescription(plugin, t),
    iconUrl: plugin.iconUrl ?? '',
    bannerUrl: plugin.bannerUrl ?? '',
    category: serverCategoryOf(plugin),
    sortNum: index,
  }));
}

/** Whether an editor matches the chosen category and the search. */
export function matchesLibrary(plugin: PluginDefinition, category: string, search: string, t: Translate): boolean {
  const ownCategory = plugin.category === 'code' ? 'VIBE_CODING_AGENT' : 'IMAGE_GENERATION';
  if (category !== '' && category !== ownCategory) return false;
  const words = `${localPluginName(plugin, t)} ${localPluginDescription(plugin, t)} ${plugin.pluginType}`;
  return words.toLowerCase().includes(search.trim().toLowerCase());
}
