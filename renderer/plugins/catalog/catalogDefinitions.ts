import { pluginKeyToType } from '../../core/plugins/pluginServerKeys';
import {
  type PluginCategory,
  type PluginDefinition,
  type PluginManifest,
  parsePluginDefinition,
} from '../../projects/model/pluginDefinition';
import type { OutputKind } from '../../projects/model/recordValues';
import type { CatalogPlugin } from './catalogPlugin';
import { creditCostFromPrice, featureCreditCostsFromPrice } from './creditCosts';
import { definePlugin } from './definePlugin';

interface CategoryProfile extends Partial<PluginManifest> {
  outputKind: OutputKind;
  workspaceLayoutType: PluginManifest['workspaceLayoutType'];
  supportedInputModes: PluginManifest['supportedInputModes'];
}

/** What the catalogue leaves unsaid about a plugin: its category decides it. */
const PROFILES: Record<PluginCategory, CategoryProfile> = {
  planning: {
    outputKind: 'document',
    workspaceLayoutType: 'AgentChatWorkspace',
    supportedInputModes: ['prompt_only', 'document'],
    pluginKind: 'agent',
    generationPipeline: 'multi_llm_agent',
  },
  image: {
    outputKind: 'image',
    workspaceLayoutType: 'ImageGenerationWorkspace',
    supportedInputModes: ['prompt_only', 'prompt_with_reference'],
  },
  sprite: {
    outputKind: 'spritesheet',
    workspaceLayoutType: 'SpriteSheetWorkspace',
    supportedInputModes: ['source_image_with_prompt'],
  },
  ui_icon: {
    outputKind: 'image',
    workspaceLayoutType: 'UiIconSetWorkspace',
    supportedInputModes: ['prompt_only', 'prompt_with_reference'],
  },
  three_d: {
    outputKind: 'model3d',
    workspaceLayoutType: 'Ai3dGenerationWorkspace',
    supportedInputModes: ['prompt_only', 'prompt_with_reference'],
    adapter: 'tripo',
    pluginKind: 'generation',
    generationPipeline: 'three_d_generative',
  },
  sound: { outputKind: 'audio', workspaceLayoutType: 'AudioWorkspace', supportedInputModes: ['prompt_only'] },
  code: {
    outputKind: 'code',
    workspaceLayoutType: 'CodeEditorWorkspace',
    supportedInputModes: ['existing_project_context', 'prompt_only'],
  },
};

const SERVER_PLUGIN_TYPES: ReadonlySet<string> = new Set(pluginKeyToType.values());

/** A plugin of the server; without its entry in the catalogue a disabled one. null for a type that isn't the server's. */
export function pluginFromCatalogEntry(pluginType: string, entry?: CatalogPlugin): PluginDefinition | null {
  if (!SERVER_PLUGIN_TYPES.has(pluginType)) return null;
  const { outputKind, ...manifest } = PROFILES[pluginType.split('.', 1)[0] as PluginCategory];
  const kind = pluginType === 'sound.code' ? 'code' : outputKind;
  return definePlugin({
    pluginType,
    displayName: entry?.title.trim() || pluginType,
    shortDescription: entry?.description.trim() ?? '',
    iconUrl: entry?.iconUrl || undefined,
    bannerUrl: entry?.bannerUrl || undefined,
    availability: entry ? 'available' : 'disabled',
    outputs: [{ key: 'result', label: 'Result', kind, required: true, multiple: false }],
    manifest: {
      ...manifest,
      supportedExportAdapters: ['raw_files'],
      creditCost: entry && creditCostFromPrice(entry.creditPrice),
      featureCreditCosts: entry && featureCreditCostsFromPrice(entry.creditPrice),
    },
  });
}

/** The texts, pictures and prices are the catalogue's, the way of working stays. */
export function mergeCatalogEntry(plugin: PluginDefinition, entry: CatalogPlugin): PluginDefinition {
  const { manifest } = plugin;
  const displayName = entry.title.trim() || plugin.displayName;
  return parsePluginDefinition({
    ...plugin,
    displayName,
    shortDescription: entry.description.trim() || plugin.shortDescription,
    iconUrl: entry.iconUrl || plugin.iconUrl,
    bannerUrl: entry.bannerUrl || plugin.bannerUrl,
    availability: 'available',
    manifest: {
      ...manifest,
      displayName,
      creditCost: creditCostFromPrice(entry.creditPrice) ?? manifest.creditCost,
      featureCreditCosts: featureCreditCostsFromPrice(entry.creditPrice) ?? manifest.featureCreditCosts,
    },
  });
}
