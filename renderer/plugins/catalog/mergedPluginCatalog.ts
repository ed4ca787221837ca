import type { ApiClient } from '../../core/api/apiClient';
import { pluginKeyToType } from '../../core/plugins/pluginServerKeys';
import { SessionStore } from '../../core/sessionStore';
import { within } from '../../core/within';
import { CATALOG_PATIENCE_MS, type CatalogPluginSummary, type PluginCatalog } from '../../projects/model/pluginCatalog';
import type { PluginDefinition } from '../../projects/model/pluginDefinition';
import { getCurrentLanguage, type UiLanguage } from '../../text';
import { mergeCatalogEntry, pluginFromCatalogEntry } from './catalogDefinitions';
import { type CatalogPlugin, CatalogPluginList } from './catalogPlugin';
import { isHiddenPluginType } from './pluginRules';

/**
 * The server's plugins together with the built-in ones, which are all there is while the server can't be asked. Each
 * language is loaded once for as long as the page lives.
 */
export class MergedPluginCatalog implements PluginCatalog {
  constructor(
    private readonly api: ApiClient,
    private readonly builtins: PluginCatalog,
  ) {}

  async list(language?: UiLanguage): Promise<PluginDefinition[]> {
    return (await this.listAll(language)).filter(({ pluginType }) => !isHiddenPluginType(pluginType));
  }

  async getByPluginType(pluginType: string): Promise<PluginDefinition | null> {
    const plugins = await this.listAll();
    const offered = plugins.find((plugin) => plugin.pluginType === pluginType);
    if (offered) return offered;
    const builtin = await this.builtins.getByPluginType(pluginType);
    return builtin ? { ...builtin, availability: 'disabled' } : pluginFromCatalogEntry(pluginType);
  }

  async listCatalog(language = getCurrentLanguage()): Promise<CatalogPluginSummary[]> {
    const entries = await this.fetchCatalog(language);
    return entries
      .map(({ id, pluginKey, title, description, iconUrl, bannerUrl, category, sortNum = 0 }) => ({
        id,
        pluginKey,
        title,
        description,
        iconUrl,
        bannerUrl,
        category,
        sortNum,
        pluginType: pluginKeyToType.get(pluginKey) ?? null,
      }))
      .filter(({ pluginType }) => pluginType === null || !isHiddenPluginType(pluginType))
      .sort((a, b) => a.sortNum - b.sortNum);
  }

  private async listAll(language = getCurrentLanguage()): Promise<PluginDefinition[]> {
    // A slow answer is cached for the next call.
    const plugins = await within(CATALOG_PATIENCE_MS, this.mergedPlugins(language)).catch(() => null);
    return plugins ?? this.builtins.list(language);
  }

  listBuiltin(language?: UiLanguage): Promise<PluginDefinition[]> {
    return this.builtins.list(language);
  }

  private readonly fetchCatalog = oncePerLanguage(async (language) => {
    const ask = () => this.api.get('/plugins', CatalogPluginList, { language });
    const { sessionEpoch } = SessionStore.getState();
    const { plugins } = await ask().catch((error: unknown) => {
      if (sessionEpoch === SessionStore.getState().sessionEpoch) throw error;
      // Retried: a sign-in that is found while the first screen loads aborts every request, and the plugins are the
      // same for all.
      return ask();
    });
    return plugins;
  });

  private readonly mergedPlugins = oncePerLanguage(async (language) => {
    try {
      return mergePlugins(...(await Promise.all([this.builtins.list(language), this.fetchCatalog(language)])));
    } catch (error) {
      console.warn('Plugin catalog unavailable; using local definitions.', error);
      throw error;
    }
  });
}

/** A cache with one load for each language. A failure isn't cached, so that the next call tries again. */
function oncePerLanguage<T>(load: (language: UiLanguage) => Promise<T>): (language: UiLanguage) => Promise<T> {
  const loads = new Map<UiLanguage, Promise<T>>();
  return (language) => {
    const known = loads.get(language);
    if (known) return known;
    const loading = load(language).catch((error: unknown) => {
      loads.delete(language);
      throw error;
    });
    loads.set(language, loading);
    return loading;
  };
}

function mergePlugins(builtins: PluginDefinition[], entries: CatalogPlugin[]): PluginDefinition[] {
  const builtinByType = new Map(builtins.map((plugin) => [plugin.pluginType, plugin]));
  const offered = entries.flatMap((entry) => {
    const pluginType = pluginKeyToType.get(entry.pluginKey);
    if (!pluginType) return [];
    const builtin = builtinByType.get(pluginType);
    return (builtin ? mergeCatalogEntry(builtin, entry) : pluginFromCatalogEntry(pluginType, entry)) ?? [];
  });
  const offeredTypes = new Set(offered.map(({ pluginType }) => pluginType));
  const others = builtins.filter(
    ({ pluginType, manifest }) => manifest.pluginKind === 'authoring' && !offeredTypes.has(pluginType),
  );
  return [...offered, ...others];
}
