/*
 * Shows either an empty slot, which is one large button for picking an image, or the image with a
 * remove button on it. `src` alone decides between the two, and the component keeps no state:
 * `onPick` and `onRemove` only report the press, and the caller answers with a new `src`.
 */
import { ImagePlus } from 'lucide-react';
import type { ReactNode } from 'react';
import { classNames } from './classNames';

interface ImageSlotProps {
  src?: string;
  /**
   * Tooltip and alternative text of the image. Without it the `alt` is empty, which marks the
   * picture as decorative.
   */
  name?: string;
  uploadLabel: string;
  /**
   * Read out for the empty slot in place of `uploadLabel`; the visible caption remains
   * `uploadLabel`.
   */
  pickerLabel?: string;
  removeLabel: string;
  /** The empty slot was pressed: the caller opens its file picker. */
  onPick?: () => void;
  onRemove?: () => void;
  /** The empty slot shows its caption. */
  primary?: boolean;
  className?: string;
  /**
   * Draws the picture in the caller's way. A result such as null falls back to the plain `img`.
   */
  renderImage?: (src: string) => ReactNode;
}

const SLOT = 'quorvel-image-slot relative aspect-square w-full overflow-hidden border';

/** A square place for one reference image. */
export function ImageSlot({
  src,
  name,
  uploadLabel,
  pickerLabel,
  removeLabel,
  onPick,
  onRemove,
  primary = true,
  className,
  renderImage,
}: ImageSlotProps) {
  // An empty string counts as no image too.
  if (!src) {
    return (
      <button
        type="button"
        aria-label={pickerLabel ?? uploadLabel}
        onClick={onPick}
        className={classNames(
          SLOT,
          'flex flex-col items-center justify-center gap-1.5 border-dashed border-line px-2 text-subtle transition-colors',
          'hover:border-accent hover:bg-accent/8 hover:text-ink',
          className,
        )}
      >
        <ImagePlus aria-hidden className="size-5" />
        {primary && <span className="w-full truncate text-center text-caption">{uploadLabel}</span>}
      </button>
    );
  }
  return (
    <div title={name} className={classNames(SLOT, 'border-line-soft bg-surface-muted', className)}>
      {renderImage?.(src) || (
        <img src={src} alt={name ?? ''} decoding="async" className="pointer-events-none size-full object-contain" />
      )}
      <button type="button" aria-label={removeLabel} onClick={onRemove} className="quorvel-image-slot__remove">
        ×
      </button>
    </div>
  );
}
