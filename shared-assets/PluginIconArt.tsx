/*
 * Draws a plugin's icon as one gradient square of 128 units, its colours found by the category
 * before the dot in the type, its glyph by the whole type.
 */
import { CATEGORY_GLYPHS, type GlyphCategory } from '../renderer/ui/categoryGlyphs';
import type { IllustratedPluginType } from '../renderer/ui/sharedAssets';
import { Tile } from './pieces';
import { PLUGIN_ART } from './pluginArt';

/** Fills its square: whoever shows it rounds the corners. */
export function PluginIconArt({ type }: { type: IllustratedPluginType }) {
  const tones = CATEGORY_GLYPHS[type.split('.')[0] as GlyphCategory];
  return <Tile x={0} y={0} size={128} radius={0} tones={tones} glyph={PLUGIN_ART[type].glyph} />;
}
