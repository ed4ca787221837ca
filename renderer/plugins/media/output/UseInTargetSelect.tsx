import { localPluginName } from '../../../projects/library/pluginTexts';
import type { MediaHistoryOutput } from '../../../projects/model/mediaHistory';
import { usePluginMetadata } from '../../../projects/model/usePluginMetadata';
import { useTranslation, useUiLanguage } from '../../../text';
import { canUseOutputIn, useInOutputFor as outputFor } from '../../handoff/useInTargets';
import { UseInSelect } from '../../workspace-kit/UseInSelect';

interface UseInTargetSelectProps {
  output: MediaHistoryOutput;
  /** What the sprite editor gets instead. */
  spriteOutput?: MediaHistoryOutput;
  onSelect(pluginType: string, output: MediaHistoryOutput): void;
  className?: string;
}

/** The plugins that can go on with an output. */
export function UseInTargetSelect({ output, spriteOutput, onSelect, className }: UseInTargetSelectProps) {
  const { t } = useTranslation();
  const { data: plugins = [] } = usePluginMetadata();
  const targets = plugins
    .map((plugin) => ({ plugin, given: outputFor(plugin.pluginType, output, spriteOutput) }))
    .filter(({ plugin, given }) => canUseOutputIn(given, plugin));
  return (
    <UseInSelect
      language={useUiLanguage()}
      targets={targets.map(({ plugin }) => ({ value: plugin.pluginType, label: localPluginName(plugin, t) }))}
      onSelect={(pluginType) => {
        const target = targets.find(({ plugin }) => plugin.pluginType === pluginType);
        if (target) onSelect(pluginType, target.given);
      }}
      className={className}
    />
  );
}
