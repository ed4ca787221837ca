import type { PluginType } from '../../core/plugins/pluginTypes';
import type { PersistPolicy, PluginCategory } from '../../projects/model/pluginDefinition';

const HIDDEN_PLUGIN_TYPES: ReadonlySet<string> = new Set<PluginType>(['code.unity', 'code.roblox_lua']);

/** Plugins that no list shows. Projects that have one can still open it. */
export function isHiddenPluginType(pluginType: string): boolean {
  return HIDDEN_PLUGIN_TYPES.has(pluginType);
}

/** When the plugin's results are saved. */
export function defaultPersistPolicy(category: PluginCategory, pluginType: string): PersistPolicy {
  if (category === 'code') return 'immediate';
  if (pluginType === 'three_d.animation') return 'scene_autosave';
  if (/^three_d\..*_curation$/.test(pluginType)) return 'snapshot_session';
  return 'explicit_save';
}
