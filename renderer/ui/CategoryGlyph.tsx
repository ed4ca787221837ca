import { CATEGORY_GLYPHS, categoryGradient, type GlyphCategory } from './categoryGlyphs';
import { classNames } from './classNames';

interface CategoryGlyphProps {
  category: GlyphCategory;
  /** Edge of the tile in pixels. */
  size?: number;
  className?: string;
}

export function CategoryGlyph({ category, size = 40, className }: CategoryGlyphProps) {
  const Icon = CATEGORY_GLYPHS[category].icon;
  return (
    <span
      aria-hidden
      className={classNames('quorvel-plugin-tile text-white', className)}
      style={{ width: size, height: size, background: categoryGradient(category) }}
    >
      <Icon size={size * 0.56} style={{ strokeWidth: 1.7 }} />
    </span>
  );
}
