import { type RefObject, useEffect, useEffectEvent, useId, useLayoutEffect } from 'react';
import { focusableElements } from './focusableElements';
import { nearestStop, placeOf } from './keepFocus';
import { isTopModal, pushModal, removeModal, topModal } from './modalStack';

interface FocusTrapOptions {
  enabled?: boolean;
  /** Escape, while this dialog is on top and not busy. */
  onClose?: () => void;
  busy?: boolean;
  /** Set when the dialog has a name of its own; otherwise its first heading names it. */
  label?: string;
  labelledBy?: string;
}

const focusInside = (container: HTMLElement): void => (focusableElements(container)[0] ?? container).focus();

/** Keeps the keyboard inside a dialog, closes it on Escape, and gives the focus back when it goes. */
export function useFocusTrap(container: RefObject<HTMLElement | null>, options: FocusTrapOptions): void {
  const { enabled = true, onClose, busy = false, label, labelledBy } = options;
  const headingId = useId();

  useLayoutEffect(() => {
    const element = container.current;
    if (!enabled || !element || label || labelledBy) return;
    const heading = element.querySelector('h1, h2, h3');
    if (!heading) return;
    heading.id ||= headingId;
    element.setAttribute('aria-labelledby', heading.id);
    return () => element.removeAttribute('aria-labelledby');
  }, [container, enabled, label, labelledBy, headingId]);

  const handleKey = useEffectEvent((event: KeyboardEvent) => {
    const element = container.current;
    // While text is being composed (Korean, Japanese) the keys belong to the input method.
    if (!element || !isTopModal(element) || event.isComposing) return;
    if (event.key === 'Escape') {
      event.preventDefault();
      event.stopImmediatePropagation();
      if (!busy) onClose?.();
    } else if (event.key === 'Tab') {
      const stops = focusableElements(element);
      const focused = document.activeElement;
      const leaving = focused === element || focused === (event.shiftKey ? stops[0] : stops.at(-1));
      if (stops.length > 0 && !leaving) return;
      event.preventDefault();
      ((event.shiftKey ? stops.at(-1) : stops[0]) ?? element).focus();
    }
  });

  // Not a layout effect: React puts the focus back where it was at the end of a commit, and would undo ours.
  useEffect(() => {
    const element = container.current;
    if (!enabled || !element) return;
    const opener = document.activeElement;
    const openersPlace = opener ? placeOf(opener, document.body) : [];
    const keepFocusInside = (event: FocusEvent) => {
      if (isTopModal(element) && !element.contains(event.target as Node)) focusInside(element);
    };
    const onKeyDown = (event: KeyboardEvent) => handleKey(event);

    pushModal(element);
    focusInside(element);
    // The bubbling phase: an open list inside the dialog takes its Escape first.
    window.addEventListener('keydown', onKeyDown);
    document.addEventListener('focusin', keepFocusInside);

    return () => {
      const wasTop = isTopModal(element);
      removeModal(element);
      window.removeEventListener('keydown', onKeyDown);
      document.removeEventListener('focusin', keepFocusInside);
      if (!wasTop || !(opener instanceof HTMLElement)) return;
      // What was done in the dialog may have taken the opener away.
      const next = opener.isConnected ? opener : nearestStop(openersPlace, topModal(document));
      next?.focus();
    };
  }, [container, enabled]);
}
