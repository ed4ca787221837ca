import type { PluginCategory } from './pluginDefinition';

/** Names one plugin of one project to the generation and history services. */
export interface GenerationContext {
  projectId: string;
  pluginType: string;
  category: PluginCategory;
  /** The older work channel of the same plugin, whose folder may still hold a history. */
  legacyWorkChannelId?: string;
  pluginName: string;
}
