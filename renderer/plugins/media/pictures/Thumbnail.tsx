import { type ComponentProps, useEffect, useState } from 'react';
import { classNames } from '../../../ui';
import { reportBrokenSource } from '../../history/outputSources';
import { PictureWait } from './PictureWait';
import { thumbnails } from './thumbnails';
import { useImageRetries } from './useImageRetries';

interface ThumbnailProps extends Omit<ComponentProps<'img'>, 'src'> {
  src: string;
  /** A moving picture: a small copy would stand still. */
  animated?: boolean;
  /** Says so while the picture is loading. */
  showsWait?: boolean;
}

/** A large picture on a card. */
export function Thumbnail({ src, animated = false, showsWait = false, alt, className, ...image }: ThumbnailProps) {
  const [made, setMade] = useState<{ src: string; address: string } | null>(null);
  const known = animated ? src : thumbnails.find(src);
  const address = known ?? (made?.src === src ? made.address : undefined);
  const isKnown = address !== undefined;
  const { key, isMissing, onError } = useImageRetries();
  const [shownSrc, setShownSrc] = useState<string | null>(null);
  const isWaiting = (showsWait || isMissing) && shownSrc !== src;

  useEffect(() => {
    if (!isKnown) return thumbnails.want(src, (address) => setMade({ src, address }));
  }, [src, isKnown]);

  return (
    <>
      {isWaiting && <PictureWait isMissing={isMissing} />}
      {isKnown && (
        <img
          {...image}
          key={key}
          src={address}
          alt={alt}
          hidden={isWaiting}
          decoding="async"
          className={classNames('quorvel-thumbnail', className)}
          onLoad={isWaiting ? () => setShownSrc(src) : undefined}
          onError={() => {
            reportBrokenSource(src);
            onError();
          }}
        />
      )}
    </>
  );
}
