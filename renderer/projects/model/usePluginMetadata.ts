import { useQuery } from '@tanstack/react-query';
import { useServices } from '../../core/services';
import { SessionStore } from '../../core/sessionStore';
import { useUiLanguage } from '../../text';
import type { PluginCatalog } from './pluginCatalog';
import type { PluginDefinition } from './pluginDefinition';
import { isUnanswered, useScopedFallbackData } from './useScopedFallbackData';

/**
 * The plugins in the current language; while another language loads, with their types as names. As long as the server
 * can't be asked, those that work without it stand beside the error.
 */
export function usePluginMetadata() {
  const { plugins } = useServices();
  const language = useUiLanguage();
  const epoch = SessionStore((state) => state.sessionEpoch);
  const scope = `${epoch}:${serialOf(plugins)}`;
  const catalog = useQuery({
    queryKey: ['plugin-metadata', scope, { locale: language }],
    queryFn: async () => {
      // The list falls back to the built-in plugins without a word. This fails when the server can't be asked.
      await plugins.listCatalog?.(language);
      return plugins.list(language);
    },
  });
  const { data, error, isPending, refetch } = catalog;
  const builtin = useQuery({
    queryKey: ['builtin-plugins', scope, { locale: language }],
    queryFn: () => plugins.list(language),
    enabled: catalog.failureCount > 0,
  });
  const known = useScopedFallbackData({ data, error, scope, fallback: withoutTexts });
  return {
    data: known ?? (isUnanswered(catalog) ? builtin.data : undefined),
    error,
    isPending,
    refetch,
    language,
    scope,
  };
}

function withoutTexts(plugins: PluginDefinition[]): PluginDefinition[] {
  return plugins.map((plugin) => ({
    ...plugin,
    displayName: plugin.pluginType,
    shortDescription: '',
    manifest: { ...plugin.manifest, displayName: plugin.pluginType },
  }));
}

const serials = new WeakMap<PluginCatalog, number>();
let catalogs = 0;

function serialOf(catalog: PluginCatalog): number {
  let serial = serials.get(catalog);
  if (serial === undefined) {
    catalogs += 1;
    serial = catalogs;
    serials.set(catalog, serial);
  }
  return serial;
}
