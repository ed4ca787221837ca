import type { ComponentProps } from 'react';
import { classNames } from '../../../ui';

interface GalleryCardProps extends ComponentProps<'button'> {
  selected?: boolean;
}

/** A picture in a gallery; it fills its place. */
export function GalleryCard({ selected = false, className, ...button }: GalleryCardProps) {
  return (
    <button
      type="button"
      data-card
      data-selected={selected || undefined}
      className={classNames('quorvel-tile', className)}
      {...button}
    />
  );
}
