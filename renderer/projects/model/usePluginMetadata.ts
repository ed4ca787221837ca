import { useQuery } from '@tanstack/react-query';
import { untilAnswered } from '../../core/queryClient';
import { useServices } from '../../core/services';
import { SessionStore } from '../../core/sessionStore';
import { within } from '../../core/within';
import { useUiLanguage } from '../../text';
import { CATALOG_PATIENCE_MS, type PluginCatalog } from './pluginCatalog';
import type { PluginDefinition } from './pluginDefinition';
import { useLastFailure, useScopedFallbackData } from './useScopedFallbackData';

/**
 * The plugins in the current language; while another language loads, with their types as names. Until the server answers,
 * and when it can't be asked, there are those that work without it.
 */
export function usePluginMetadata() {
  const { plugins } = useServices();
  const language = useUiLanguage();
  const epoch = SessionStore((state) => state.sessionEpoch);
  const scope = `${epoch}:${serialOf(plugins)}`;
  const catalog = useQuery({
    queryKey: ['plugin-metadata', scope, { locale: language }],
    queryFn: async () => {
      // The list falls back to the built-in plugins silently. This fails when the server can't be asked.
      const answer = plugins.listCatalog?.(language);
      if (answer && !(await within(CATALOG_PATIENCE_MS, answer))) throw new Error('The plugin catalog takes long.');
      return plugins.list(language);
    },
    refetchInterval: untilAnswered,
  });
  const { data, error, isPending, refetch } = catalog;
  const builtin = useQuery({
    queryKey: ['builtin-plugins', scope, { locale: language }],
    queryFn: async () => (await plugins.listBuiltin?.(language)) ?? [],
    enabled: plugins.listBuiltin !== undefined,
  });
  const known = useScopedFallbackData({ data, error, scope, fallback: withoutTexts });
  const failure = useLastFailure(catalog, scope);
  return {
    data: known ?? builtin.data,
    /** Whether the server's plugins are still to come. */
    isPartial: known === undefined,
    /** Whether all requests for them have failed so far. */
    isUnanswered: known === undefined && (failure !== null || catalog.failureCount > 0),
    error: failure,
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
