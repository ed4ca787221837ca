import { z } from 'zod';
import { PluginId } from '../../core/ids';
import { pluginCategories } from '../../core/plugins/pluginTypes';
import { JsonMap, NonEmptyText, OutputKind, PositiveInt } from './recordValues';

/** What the catalogue says about a plugin, one production tool that works in a project. */

/** The part of a plugin's type before the dot. */
export const PluginCategory = z.enum(pluginCategories);
export type PluginCategory = z.infer<typeof PluginCategory>;

/** The category under which the server lists what plugins of this one make. */
export function serverCategoryOf({ category }: { category: PluginCategory }): string {
  switch (category) {
    case 'planning':
      return 'GAME_DESIGN';
    case 'three_d':
      return 'THREE_DIMENSION_GENERATION';
    case 'sound':
      return 'SOUND_GENERATION';
    default:
      return 'IMAGE_GENERATION';
  }
}

export const InputMode = z.enum([
  'prompt_only',
  'prompt_with_reference',
  'source_image_with_prompt',
  'existing_asset',
  'existing_project_context',
  'manual_start',
  'document',
  'none',
]);
export type InputMode = z.infer<typeof InputMode>;

export const WorkspaceLayoutType = z.enum([
  'DocumentWorkspace',
  'ImageGenerationWorkspace',
  'SpriteSheetWorkspace',
  'SpriteEditorWorkspace',
  'UiIconSetWorkspace',
  'Ai3dGenerationWorkspace',
  'ThreeDLibraryCurationWorkspace',
  'AudioWorkspace',
  'CodeWorkspace',
  'AgentChatWorkspace',
  'CodeEditorWorkspace',
]);
export type WorkspaceLayoutType = z.infer<typeof WorkspaceLayoutType>;

const PluginAvailability = z.enum(['available', 'experimental', 'coming_soon', 'disabled']);

export const PersistPolicy = z.enum(['immediate', 'explicit_save', 'snapshot_session', 'scene_autosave']);
export type PersistPolicy = z.infer<typeof PersistPolicy>;

const PluginKind = z.enum(['generation', 'curation', 'authoring', 'agent']);

export const CurationKind = z.enum(['character', 'prop', 'environment']);
export type CurationKind = z.infer<typeof CurationKind>;

/** The looks that 3D assets come in. */
export const StyleFamily = z.enum(['PBR', 'ANI', 'STL']);
export type StyleFamily = z.infer<typeof StyleFamily>;

const GenerationPipeline = z.enum([
  'simple',
  'llm_assisted',
  'multi_llm_agent',
  'three_d_curation',
  'three_d_generative',
  'three_d_animation',
]);

const ExportAdapter = z.enum([
  'raw_files',
  'image_pack',
  'sprite_atlas',
  'icon_set',
  'gltf_bundle',
  'fbx_bundle',
  'audio_pack',
  'source_bundle',
  'design_doc',
]);

const PostProcessCapability = z.enum([
  'upscale',
  'background_removal',
  'retopology',
  'bake_textures',
  'auto_rig',
  'normalize_audio',
  'format_convert',
]);

const OutputFieldSpec = z.object({
  key: NonEmptyText,
  label: NonEmptyText,
  kind: OutputKind,
  required: z.boolean().default(false),
  multiple: z.boolean().default(false),
  description: z.string().optional(),
});

export const CreditCost = z.object({
  base: z.int().nonnegative(),
  /** "from" when the price is the lowest of several. */
  unit: z.string().optional(),
  /** Whether the charge may differ from `base`. */
  variable: z.boolean().default(false),
});
export type CreditCost = z.infer<typeof CreditCost>;

export const PluginManifest = z.object({
  schemaVersion: PositiveInt,
  pluginType: NonEmptyText,
  category: PluginCategory,
  displayName: NonEmptyText,
  /** The first is the default. */
  supportedInputModes: z.array(InputMode).min(1),
  workspaceLayoutType: WorkspaceLayoutType,
  provisionalOutputSchema: z.object({
    schemaVersion: PositiveInt,
    fields: z.array(OutputFieldSpec),
    hints: JsonMap.optional(),
  }),
  supportedExportAdapters: z.array(ExportAdapter),
  postProcessCapabilities: z.array(PostProcessCapability).default([]),
  persistPolicy: PersistPolicy.default('explicit_save'),
  pluginKind: PluginKind.optional(),
  adapter: z.literal('tripo').optional(),
  curationKind: CurationKind.optional(),
  supportedStyleFamilies: z.array(StyleFamily).optional(),
  generationPipeline: GenerationPipeline.optional(),
  creditCost: CreditCost.optional(),
  featureCreditCosts: z.record(z.string(), z.number().nonnegative()).optional(),
});
export type PluginManifest = z.infer<typeof PluginManifest>;

export const PluginDefinition = z.object({
  id: PluginId,
  pluginType: NonEmptyText,
  category: PluginCategory,
  displayName: NonEmptyText,
  shortDescription: z.string(),
  version: NonEmptyText,
  availability: PluginAvailability,
  iconKey: z.string().optional(),
  iconUrl: z.string().optional(),
  bannerUrl: z.string().optional(),
  manifest: PluginManifest,
});
export type PluginDefinition = z.infer<typeof PluginDefinition>;

export function parsePluginDefinition(value: unknown): PluginDefinition {
  return PluginDefinition.parse(value);
}
