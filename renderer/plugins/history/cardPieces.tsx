// What the cards of generated results are made of.
import { Check } from 'lucide-react';
import type { ComponentPropsWithRef, ReactNode } from 'react';
import { CARD_SURFACE, classNames } from '../../ui';

interface CardFrameProps extends ComponentPropsWithRef<'div'> {
  selected?: boolean;
}

export function CardFrame({ selected = false, className, ...rest }: CardFrameProps) {
  return (
    <div
      {...rest}
      className={classNames(
        CARD_SURFACE,
        'flex-[0_0_16rem] overflow-hidden',
        rest.role === 'button' && 'cursor-pointer',
        selected && 'ring-2 ring-accent',
        className,
      )}
    />
  );
}

const MARK = 'absolute right-2 grid size-6 place-items-center rounded-full';

/** Only shows what the card itself says to assistive technology. */
export function SelectionCheckBadge({ isSelected }: { isSelected: boolean }) {
  return (
    <span
      aria-hidden
      className={classNames(
        MARK,
        'top-2',
        isSelected ? 'bg-accent-button text-white' : 'border border-white/70 bg-black/40',
      )}
    >
      {isSelected && <Check size={14} className="stroke-3" />}
    </span>
  );
}

export function SavedLocallyBadge({ saved, label }: { saved: boolean; label: string }) {
  if (!saved) return null;
  return (
    <span
      role="img"
      title={label}
      aria-label={label}
      className={classNames(MARK, 'bottom-2 size-5 bg-success text-rail')}
    >
      <Check aria-hidden size={12} className="stroke-3" />
    </span>
  );
}

export function ActionRow({ children, trailing }: { children?: ReactNode; trailing?: ReactNode }) {
  return (
    <div className="flex items-center justify-between gap-2">
      <div className="flex min-w-0 flex-1 flex-wrap items-center gap-2">{children}</div>
      {trailing}
    </div>
  );
}
