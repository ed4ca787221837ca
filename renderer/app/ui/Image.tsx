import { type ComponentPropsWithRef, type ComponentType, createContext, useContext } from 'react';
import { responsiveImageFor } from './sharedAssets';

export interface ImageProps extends ComponentPropsWithRef<'img'> {
  /** Fills the positioned element around it. */
  fill?: boolean;
  /** A moving picture: it is never replaced by a still copy. */
  animated?: boolean;
}

const FILL = { position: 'absolute', inset: 0, width: '100%', height: '100%' } as const;

export function DefaultImageElement({ fill, animated: _, style, alt, ...rest }: ImageProps) {
  return <img {...rest} alt={alt} style={fill ? { ...FILL, ...style } : style} />;
}

/** The component that draws every picture. */
export const ImageComponentContext = createContext<ComponentType<ImageProps>>(DefaultImageElement);

/** A picture; where a smaller copy of a shared one exists, the copy is loaded. */
export function Image({ src, srcSet, animated, loading = 'lazy', ...rest }: ImageProps) {
  const Element = useContext(ImageComponentContext);
  const copy = src && !animated ? responsiveImageFor(src) : undefined;
  return (
    <Element
      {...rest}
      loading={loading}
      decoding="async"
      animated={animated}
      srcSet={srcSet ?? copy?.srcSet}
      src={copy?.src ?? src}
    />
  );
}
