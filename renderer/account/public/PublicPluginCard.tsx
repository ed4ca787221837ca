/*
 * Draws one plugin of the catalogue as a card with its icon and a start button, which hands the
 * plugin's type to the surrounding public context.
 */
import { pluginTypeForServerKey } from '../../core/plugins/pluginServerKeys';
import { Button, Image, sharedAssetPaths } from '../../ui';
import { PluginCard } from './PluginCard';
import { PublicText, usePublicContext } from './publicContext';
import type { PublicPlugin } from './publicPlugin';

export function PublicPluginCard({ plugin }: { plugin: PublicPlugin }) {
  const { startPlugin } = usePublicContext();
  // A key that maps to no type leaves this falsy: the card still shows, but its button is
  // disabled.
  const pluginType = pluginTypeForServerKey(plugin.pluginKey);
  return (
    <PluginCard
      plugin={plugin}
      icon={
        <Image
          src={plugin.iconUrl || sharedAssetPaths.placeholder}
          alt={plugin.title}
          width={40}
          height={40}
          className="size-10 rounded-xl object-cover"
        />
      }
      actions={
        <Button
          size="sm"
          variant="subtle"
          disabled={!pluginType}
          onClick={() => {
            // The disabled button already bars the click; the check narrows the type for the call.
            if (pluginType) startPlugin(pluginType);
          }}
        >
          <PublicText value="작업 시작" />
        </Button>
      }
    />
  );
}
