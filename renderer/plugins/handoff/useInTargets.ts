// Which plugins can go on with an output, and what each of them is given.
import type { MediaHistoryEntry, MediaHistoryOutput } from '../../projects/model/mediaHistory';
import type { PluginDefinition } from '../../projects/model/pluginDefinition';
import { nowIso } from '../../projects/model/recordValues';
import { getMediaInputConfig } from '../inputs/mediaInputConfig';

const SPRITE_EDITOR = 'sprite.sprite_editor';

export function canUseOutputIn(output: MediaHistoryOutput, plugin: PluginDefinition): boolean {
  const { pluginType, category, availability, manifest } = plugin;
  if (output.kind !== 'image' && output.kind !== 'spritesheet') return false;
  if (output.isMock || !(output.url || output.localPath)) return false;
  if (availability === 'disabled' || availability === 'coming_soon') return false;
  if (pluginType === SPRITE_EDITOR) return /\.(apng|png|gif)$/i.test(output.name);
  if (manifest.workspaceLayoutType === 'SpriteEditorWorkspace') return false;
  switch (category) {
    case 'image':
    case 'sprite':
    case 'ui_icon':
    case 'sound': // takes it as the cover
      return getMediaInputConfig(pluginType, category).referenceSlots > 0;
    default:
      return category === 'three_d' && manifest.generationPipeline === 'three_d_generative';
  }
}

/** The sprite editor gets the animated output of an entry that has one. */
export function useInOutputFor(
  targetPluginType: string,
  output: MediaHistoryOutput,
  spriteOutput?: MediaHistoryOutput,
): MediaHistoryOutput {
  return targetPluginType === SPRITE_EDITOR && spriteOutput ? spriteOutput : output;
}

/** The entry in which one output travels to the sprite editor. */
export function createUseInEntry(output: MediaHistoryOutput): MediaHistoryEntry {
  return {
    id: `use_in_${output.id}`,
    createdAt: nowIso(),
    inputs: { prompt: '', referenceCount: 0, dropdowns: {}, curation: {} },
    outputs: [output],
    creditCost: 0,
  };
}
