import { type ComponentProps, useEffect, useState } from 'react';
import { classNames } from '../../../ui';
import { thumbnails } from './thumbnails';
import { useImageRetries } from './useImageRetries';

interface ThumbnailProps extends Omit<ComponentProps<'img'>, 'src'> {
  src: string;
  /** A moving picture: a small copy would stand still. */
  animated?: boolean;
}

/** A large picture on a card. */
export function Thumbnail({ src, animated = false, alt, className, ...image }: ThumbnailProps) {
  const [made, setMade] = useState<{ src: string; address: string } | null>(null);
  const known = animated ? src : thumbnails.find(src);
  const address = known ?? (made?.src === src ? made.address : undefined);
  const isKnown = address !== undefined;
  const { key, onError } = useImageRetries();

  useEffect(() => {
    if (!isKnown) return thumbnails.want(src, (address) => setMade({ src, address }));
  }, [src, isKnown]);

  if (!isKnown) return null;
  return (
    <img
      {...image}
      key={key}
      src={address}
      alt={alt}
      decoding="async"
      className={classNames('quorvel-thumbnail', className)}
      onError={onError}
    />
  );
}
