import { useState } from 'react';
import { CategoryGlyph } from './CategoryGlyph';
import type { GlyphCategory } from './categoryGlyphs';
import { classNames } from './classNames';
import { Image } from './Image';
import { type MediaAttempt, nextMediaAttempt, pluginMediaSource } from './pluginMedia';

interface PluginIconProps {
  pluginType: string;
  category: GlyphCategory;
  /** Edge in pixels. */
  size?: number;
  className?: string;
  ext?: string;
  /** The catalogue's own picture, tried first. */
  src?: string | null;
}

/** A plugin's picture: the catalogue's, else the one that is served with the page, else its category's glyph. */
export function PluginIcon(props: PluginIconProps) {
  // The key begins the attempts anew for another picture.
  return <FirstThatLoads key={[props.src, props.pluginType, props.ext].join(' ')} {...props} />;
}

function FirstThatLoads({ pluginType, category, size = 40, className, ext, src }: PluginIconProps) {
  const [attempt, setAttempt] = useState<MediaAttempt | 'catalogue'>(src ? 'catalogue' : 'primary');
  const address = attempt === 'catalogue' ? src : pluginMediaSource('icon', pluginType, attempt, ext);
  if (!address) return <CategoryGlyph category={category} size={size} />;
  return (
    <span
      className={classNames('quorvel-plugin-tile bg-surface-muted', className)}
      style={{ width: size, height: size }}
    >
      <Image
        src={address}
        alt=""
        width={size}
        height={size}
        className="size-full object-contain"
        onError={() => setAttempt(attempt === 'catalogue' ? 'primary' : nextMediaAttempt(attempt))}
      />
    </span>
  );
}
