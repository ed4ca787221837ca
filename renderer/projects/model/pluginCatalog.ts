import type { UiLanguage } from '../../text';
import type { PluginDefinition } from './pluginDefinition';

/** The timeout for the catalogue: people wait for it before an empty workspace, and then go on without it. */
export const CATALOG_PATIENCE_MS = 15_000;

/** A plugin as the service's catalogue shows it, whether the application can run it or not. */
export interface CatalogPluginSummary {
  id: number;
  pluginKey: string;
  /** null for a plugin that works on the web only. */
  pluginType: string | null;
  title: string;
  description: string;
  iconUrl: string;
  bannerUrl: string;
  /** The server's name of the category, such as "IMAGE_GENERATION". */
  category: string;
  sortNum: number;
}

/** The plugins that work in projects. Without a language, texts come in the current one. */
export interface PluginCatalog {
  list(language?: UiLanguage): Promise<PluginDefinition[]>;
  /** null for an unknown type; a plugin that the server doesn't offer is `disabled`. */
  getByPluginType(pluginType: string): Promise<PluginDefinition | null>;
  /** The plugins that work without the server, at once. Only where there is a server. */
  listBuiltin?(language?: UiLanguage): Promise<PluginDefinition[]>;
  /** Only where there is a server. */
  listCatalog?(language?: UiLanguage): Promise<CatalogPluginSummary[]>;
}
