import { useState } from 'react';
import { CategoryGlyph } from './CategoryGlyph';
import type { GlyphCategory } from './categoryGlyphs';
import { classNames } from './classNames';
import { Image } from './Image';
import { pluginIconPath } from './pluginMedia';

export interface PluginIconProps {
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
  const { pluginType, ext = 'png', src } = props;
  const addresses = [src, pluginIconPath(pluginType, ext), pluginIconPath(pluginType, 'webp')].filter((one) => !!one);
  // Another picture starts from the beginning.
  return <FirstThatLoads key={addresses.join(' ')} {...props} addresses={addresses as string[]} />;
}

function FirstThatLoads({
  addresses,
  category,
  size = 40,
  className,
}: PluginIconProps & { addresses: readonly string[] }) {
  const [attempt, setAttempt] = useState(0);
  const address = addresses[attempt];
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
        onError={() => setAttempt(attempt + 1)}
      />
    </span>
  );
}
