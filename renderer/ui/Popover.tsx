import { type ComponentProps, type KeyboardEvent, type RefObject, useEffectEvent, useLayoutEffect } from 'react';
import { classNames } from './classNames';
import { type PopoverPlace, placeAtControl, type Surroundings } from './popoverPlacement';

interface PopoverProps extends ComponentProps<'div'> {
  ref: RefObject<HTMLDivElement | null>;
  /** The control that opens it: a press there is its own, and it gets the focus back. */
  trigger?: RefObject<HTMLElement | null>;
  /** People have gone on elsewhere, or pressed Escape. */
  onClose(): void;
  place?(around: Surroundings): PopoverPlace;
}

const PLACED = ['left', 'top', 'bottom', 'width', 'minWidth', 'maxHeight'] as const;
const NOWHERE = { left: 0, right: 0, top: 0, bottom: 0, width: 0 };

/** Floats above everything else, dialogs included. It doesn't close itself: `onClose` asks the caller to remove it. */
export function Popover({
  ref,
  trigger,
  onClose,
  place = placeAtControl,
  className,
  onKeyDown,
  ...content
}: PopoverProps) {
  const settle = useEffectEvent((popup: HTMLElement) => {
    const placed = place({
      trigger: trigger?.current?.getBoundingClientRect() ?? NOWHERE,
      popup: { width: popup.offsetWidth, height: popup.offsetHeight - popup.clientHeight + popup.scrollHeight },
      window: { width: window.innerWidth, height: window.innerHeight },
    });
    for (const key of PLACED) popup.style[key] = placed[key] === undefined ? '' : `${placed[key]}px`;
  });
  const closeBeside = useEffectEvent(({ target }: Event) => {
    if (![ref, trigger].some((part) => part?.current?.contains(target as Node))) onClose();
  });
  const closeByKey = (event: globalThis.KeyboardEvent | KeyboardEvent) => {
    if (event.key !== 'Escape') return;
    // The next Escape is for the dialog around it.
    event.preventDefault();
    event.stopPropagation();
    onClose();
    trigger?.current?.focus();
  };
  const closeByKeyBeside = useEffectEvent((event: globalThis.KeyboardEvent) => {
    if (!ref.current?.contains(event.target as Node)) closeByKey(event);
  });

  useLayoutEffect(() => {
    const popup = ref.current;
    if (!popup) return;
    popup.showPopover();
    settle(popup);

    const sizes = new ResizeObserver(() => settle(popup));
    for (const part of [popup, trigger?.current]) if (part) sizes.observe(part);
    const listening = new AbortController();
    const early = { capture: true, signal: listening.signal };
    window.addEventListener('resize', () => settle(popup), early);
    window.addEventListener('scroll', ({ target }) => popup.contains(target as Node) || settle(popup), early);
    document.addEventListener('pointerdown', (event) => closeBeside(event), early);
    document.addEventListener('focusin', (event) => closeBeside(event), early);
    document.addEventListener('keydown', (event) => closeByKeyBeside(event), early);
    return () => {
      sizes.disconnect();
      listening.abort();
      // Else the focus would go to whatever stands beside the popover.
      if (popup.contains(document.activeElement)) trigger?.current?.focus();
    };
  }, [ref, trigger]);

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: callers give it its role.
    <div
      ref={ref}
      popover="manual"
      className={classNames('quorvel-popover', className)}
      onKeyDown={(event) => {
        onKeyDown?.(event);
        closeByKey(event);
      }}
      {...content}
    />
  );
}
