/*
 * Shows the plugin library by filling `PluginCataloguePage` with two sources. The service's
 * plugins go through its `load` and `renderCard`; the editors come from a query of their own and
 * are added through `extension`, filtered by the same category and search text. Because the two
 * are separate, the editors can show while the catalogue fails. Both kinds of card end in the same
 * `onStart`, which opens the dialog of `PluginStartStore` unless the caller passes another.
 */
import { useQuery } from '@tanstack/react-query';
import { PluginCard } from '../../account/public/PluginCard';
import { PluginCataloguePage } from '../../account/public/PluginCataloguePage';
import { useServices } from '../../core/services';
import { useTranslation, useUiLanguage, useUiText } from '../../text';
import { Badge, Button, PluginIcon, pluginThumbnailPath } from '../../ui';
import { PluginStartStore } from '../model/dialogStores';
import type { PluginDefinition } from '../model/pluginDefinition';
import { HelpHint } from './HelpHint';
import {
  isAuthoringPlugin,
  isStartable,
  LIBRARY_CATEGORY_FILTERS,
  listLibraryPlugins,
  matchesLibrary,
} from './pluginLibrary';
import { localPluginDescription, localPluginName } from './pluginTexts';

export interface PluginLibraryScreenProps {
  /** In place of choosing a project for the plugin. */
  onStart?: (pluginType: string) => void;
}

/** Everything that can be made: the service's plugins, and the editors that come with the application. */
export function PluginLibraryScreen({ onStart = PluginStartStore.getState().open }: PluginLibraryScreenProps) {
  const { t } = useTranslation();
  const text = useUiText();
  const language = useUiLanguage();
  const { plugins } = useServices();
  // Until the definitions arrive, or if they can't be loaded, the list is empty and the catalogue
  // stands alone. The language is part of the key, so a change of language loads the texts anew.
  const { data: editors = [] } = useQuery({
    queryKey: ['plugin-library', 'definitions', language],
    queryFn: async () => (await plugins.list(language)).filter(isAuthoringPlugin),
  });

  return (
    <PluginCataloguePage
      queryKey={['plugin-catalog', language]}
      load={async () => ({ plugins: await listLibraryPlugins(plugins, language, t) })}
      categories={LIBRARY_CATEGORY_FILTERS.map(({ value, labelKey }) => ({ value, label: t(labelKey) }))}
      labels={{
        loading: t('common.loading'),
        previous: text('Show previous items'),
        next: text('Show next items'),
        search: t('library.searchAria'),
        empty: t('library.noMatch'),
        error: t('library.catalogLoadFailed'),
        retry: t('projects.retry'),
      }}
      intro={
        <HelpHint
          id="plugin-library.v1"
          title={t('library.startHintTitle')}
          description={t('library.startHintDescription')}
        />
      }
      renderCard={(plugin) => {
        // A null type means that the application can't start the plugin: the card gets a badge,
        // and the button is disabled and says so itself. Otherwise the button's label also names
        // the plugin, since many cards share the same visible word. The check in `onClick` narrows
        // the type to a string for `onStart`.
        const { pluginType } = plugin;
        return (
          <PluginCard
            plugin={plugin}
            badge={pluginType === null && <Badge tone="info">{t('library.webOnly')}</Badge>}
            actions={
              <Button
                size="sm"
                variant="subtle"
                disabled={pluginType === null}
                aria-label={pluginType === null ? undefined : `${t('library.start')}: ${plugin.title}`}
                onClick={() => pluginType && onStart(pluginType)}
              >
                {t(pluginType === null ? 'library.webOnly' : 'library.start')}
              </Button>
            }
          />
        );
      }}
      extension={(category, search) =>
        editors
          .filter((plugin) => matchesLibrary(plugin, category, search, t))
          .map((plugin) => <EditorCard key={plugin.pluginType} plugin={plugin} onStart={onStart} />)
      }
    />
  );
}

/**
 * An editor has a plugin type in any case, so `isStartable` decides here whether the button works,
 * not a null type as for the service's plugins.
 */
function EditorCard({ plugin, onStart }: { plugin: PluginDefinition; onStart: (pluginType: string) => void }) {
  const { t } = useTranslation();
  // The thumbnail path steps in just where the definition has no `bannerUrl`, that is, where it is
  // undefined.
  const { pluginType, category, iconUrl, bannerUrl = pluginThumbnailPath(pluginType) } = plugin;
  const title = localPluginName(plugin, t);
  return (
    <PluginCard
      plugin={{ title, description: localPluginDescription(plugin, t), bannerUrl }}
      icon={<PluginIcon pluginType={pluginType} category={category} src={iconUrl} size={40} />}
      actions={
        <Button
          size="sm"
          variant="subtle"
          disabled={!isStartable(plugin)}
          aria-label={`${t('library.start')}: ${title}`}
          onClick={() => onStart(pluginType)}
        >
          {t('library.start')}
        </Button>
      }
    />
  );
}
