import { type PluginType, serverPlugins } from './pluginTypes';

/** The server's names of the plugins, each with the type that the application knows it by. */
export const pluginKeyToType: ReadonlyMap<string, PluginType> = new Map(
  serverPlugins.map(({ key, pluginType }) => [key, pluginType]),
);

/** Older names, which the server may still send. */
export const LEGACY_PLUGIN_KEY_ALIASES: ReadonlyMap<string, string> = new Map(
  serverPlugins.flatMap(({ key, formerKey }) => (formerKey ? [[formerKey, key]] : [])),
);

export function pluginTypeForServerKey(key: string): PluginType | undefined {
  return pluginKeyToType.get(LEGACY_PLUGIN_KEY_ALIASES.get(key) ?? key);
}

/** Also a name for plugins that the server doesn't have: saved results are called after it. */
export function serverKeyForPluginType(pluginType: string): string {
  const known = serverPlugins.find((plugin) => plugin.pluginType === pluginType);
  return known?.key ?? pluginType.toUpperCase().replace(/[^A-Z0-9]+/g, '_');
}
