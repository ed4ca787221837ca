/*
 * Draws a header with the category of the current plugin and, beside it, a switcher between the
 * plugins of that category. The switcher filters the plugin metadata by category, and a click
 * opens the chosen plugin in the same project through the navigation store.
 */
import { NavigationStore } from '../../core/routes/navigationStore';
import type { PluginCategory } from '../../projects/model/pluginDefinition';
import { usePluginMetadata } from '../../projects/model/usePluginMetadata';
import { categoryLabel, useTranslation } from '../../text';
import type { ProjectPluginContext } from './projectPluginContext';

/** Stands above a workspace that no project screen hosts. */
export function WorkspaceBar({ channel }: { channel: ProjectPluginContext }) {
  const { t } = useTranslation();
  const { projectId, category, pluginType } = channel;
  return (
    <header className="flex min-h-control flex-none items-center justify-between gap-4 border-b border-line-soft px-4 py-2">
      <span className="truncate text-caption font-semibold text-muted uppercase">
        {t('common.workspaceFor', { category: categoryLabel(category) })}
      </span>
      <PluginModuleSwitcher projectId={projectId} category={category} activePluginType={pluginType} />
    </header>
  );
}

interface PluginModuleSwitcherProps {
  projectId: string;
  category: PluginCategory;
  activePluginType: string;
}

/** The plugins of a category, where there is a choice. */
function PluginModuleSwitcher({ projectId, category, activePluginType }: PluginModuleSwitcherProps) {
  const { t } = useTranslation();
  // Until the metadata has arrived the list is empty, so the switcher stays hidden and the header
  // shows the category alone.
  const { data = [] } = usePluginMetadata();
  const plugins = data.filter((plugin) => plugin.category === category);
  // One plugin leaves nothing to switch to. From two on all of them are drawn, the open one
  // included and marked by `aria-current`.
  if (plugins.length < 2) return null;
  return (
    <nav aria-label={t('common.pluginModules')} className="quorvel-segments overflow-x-auto">
      {plugins.map(({ pluginType, displayName }) => (
        <button
          key={pluginType}
          type="button"
          aria-current={pluginType === activePluginType}
          onClick={() => NavigationStore.getState().openProjectPlugin(projectId, pluginType)}
        >
          {displayName}
        </button>
      ))}
    </nav>
  );
}
