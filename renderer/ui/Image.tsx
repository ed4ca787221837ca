import type { ComponentPropsWithRef } from 'react';
import { responsiveImageFor } from './sharedAssets';

interface ImageProps extends ComponentPropsWithRef<'img'> {
  /** Fills the positioned element around it. */
  fill?: boolean;
  /** A moving picture: it is never replaced by a still copy. */
  animated?: boolean;
}

const FILL = { position: 'absolute', inset: 0, width: '100%', height: '100%' } as const;

/** A picture; where a smaller copy of a shared one exists, the copy is loaded. */
export function Image({ src, srcSet, alt, fill, animated, loading = 'lazy', style, ...rest }: ImageProps) {
  const copy = src && !animated ? responsiveImageFor(src) : undefined;
  return (
    <img
      {...rest}
      alt={alt}
      loading={loading}
      decoding="async"
      srcSet={srcSet ?? copy?.srcSet}
      src={copy?.src ?? src}
      style={fill ? { ...FILL, ...style } : style}
    />
  );
}
