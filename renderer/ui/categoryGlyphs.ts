import { AudioLines, Box, CodeXml, FileText, Grid3x3, Image, Layers, type LucideIcon } from 'lucide-react';

/** How a plugin category is drawn where a plugin has no picture of its own. */
export const CATEGORY_GLYPHS = {
  planning: { from: '#5aa9f5', to: '#6a4cf0', icon: FileText },
  image: { from: '#ff7eb6', to: '#ff9d5c', icon: Image },
  sprite: { from: '#45d39a', to: '#2bb6c4', icon: Grid3x3 },
  ui_icon: { from: '#8b6dff', to: '#b06bff', icon: Layers },
  three_d: { from: '#46c2ff', to: '#5a6df5', icon: Box },
  sound: { from: '#7fe08a', to: '#37c2a6', icon: AudioLines },
  code: { from: '#9aa0b5', to: '#6a72f0', icon: CodeXml },
} satisfies Record<string, { from: string; to: string; icon: LucideIcon }>;

export type GlyphCategory = keyof typeof CATEGORY_GLYPHS;

export function categoryGradient(category: GlyphCategory): string {
  const { from, to } = CATEGORY_GLYPHS[category];
  return `linear-gradient(135deg, ${from}, ${to})`;
}
