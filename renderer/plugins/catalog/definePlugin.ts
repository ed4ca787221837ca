import {
  PluginCategory,
  type PluginDefinition,
  type PluginManifest,
  parsePluginDefinition,
} from '../../projects/model/pluginDefinition';
import { defaultPersistPolicy } from './pluginRules';

type OutputField = PluginManifest['provisionalOutputSchema']['fields'][number];

interface PluginSketch extends Omit<PluginDefinition, 'id' | 'category' | 'version' | 'manifest'> {
  outputs: OutputField[];
  /** What the manifest says beside that. */
  manifest: Pick<PluginManifest, 'supportedInputModes' | 'workspaceLayoutType' | 'supportedExportAdapters'> &
    Partial<PluginManifest>;
}

/** Fills in what follows from the plugin's type and name. */
export function definePlugin({ outputs, manifest, ...plugin }: PluginSketch): PluginDefinition {
  const { pluginType, displayName } = plugin;
  const category = PluginCategory.parse(pluginType.split('.', 1)[0]);
  return parsePluginDefinition({
    ...plugin,
    id: `plg_${pluginType.replaceAll('.', '_')}`,
    category,
    version: '0.1.0',
    manifest: {
      ...manifest,
      schemaVersion: 1,
      pluginType,
      category,
      displayName,
      provisionalOutputSchema: { schemaVersion: 1, fields: outputs },
      persistPolicy: defaultPersistPolicy(category, pluginType),
    },
  });
}
