import { ImagePlus } from 'lucide-react';
import type { ReactNode } from 'react';
import { classNames } from './classNames';

interface ImageSlotProps {
  src?: string;
  name?: string;
  uploadLabel: string;
  pickerLabel?: string;
  removeLabel: string;
  /** The empty slot was pressed: the caller opens its file picker. */
  onPick?: () => void;
  onRemove?: () => void;
  /** The empty slot shows its caption. */
  primary?: boolean;
  className?: string;
  renderImage?: (src: string) => ReactNode;
}

const SLOT = 'relative aspect-square w-full overflow-hidden rounded-xl border';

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
    <div title={name} className={classNames(SLOT, 'group border-line-soft bg-surface-muted', className)}>
      {renderImage?.(src) || (
        <img src={src} alt={name ?? ''} decoding="async" className="pointer-events-none size-full object-contain" />
      )}
      <button
        type="button"
        aria-label={removeLabel}
        onClick={onRemove}
        className={classNames(
          'absolute grid size-6 place-items-center rounded-full bg-black/70 text-h3 leading-none text-white transition hover:bg-danger-button',
          // On a small one it would hide the image.
          primary ? 'top-1.5 right-1.5' : 'inset-0 m-auto opacity-0 group-hover:opacity-100 focus-visible:opacity-100',
        )}
      >
        ×
      </button>
    </div>
  );
}
