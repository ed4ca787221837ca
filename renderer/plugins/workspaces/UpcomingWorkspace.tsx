/*
 * Shows a plugin's icon, name and description with a coming-soon badge in the middle of the page.
 * The presentation context decides what surrounds it: inside a provider it leaves out its own bar,
 * and a plugin selector is drawn above when the host gave one.
 */
import { localPluginDescription, localPluginName } from '../../projects/library/pluginTexts';
import { useTranslation } from '../../text';
import { Badge, EmptyState, PluginIcon } from '../../ui';
import { useIsPresentation, usePluginSelector } from './presentation';
import type { PluginWorkspaceProps } from './projectPluginContext';
import { WorkspaceBar } from './WorkspaceBar';

/** Stands in for a workspace that the application doesn't have yet. */
export function UpcomingWorkspace({ channel, plugin }: PluginWorkspaceProps) {
  const { t } = useTranslation();
  const isPresentation = useIsPresentation();
  // Null outside a provider and also inside one without a selector; the padded row is then left
  // out instead of standing empty.
  const pluginSelector = usePluginSelector();
  const { pluginType, category, iconUrl } = plugin;
  return (
    <div className="flex h-full min-h-80 flex-col">
      {!isPresentation && <WorkspaceBar channel={channel} />}
      {pluginSelector && <div className="flex flex-none p-4 pb-0">{pluginSelector}</div>}
      <div className="grid flex-1 place-items-center p-4">
        <div className="w-full max-w-lg">
          <EmptyState
            icon={<PluginIcon pluginType={pluginType} category={category} src={iconUrl} size={44} />}
            title={localPluginName(plugin, t)}
            description={localPluginDescription(plugin, t)}
            action={<Badge tone="info">{t('availability.coming_soon')}</Badge>}
          />
        </div>
      </div>
    </div>
  );
}
