import { type RefObject, useEffect, useEffectEvent } from 'react';
import { hasOpenModal } from '../modalStack';
import { usesMouse } from '../usesMouse';
import { isHeldSlider, isTextField, matchesShortcut, ownsKey, type Shortcut } from './shortcuts';

/**
 * What the keyboard has brought the focus to. Later `:focus-visible` can't tell: the first key press makes it true, also for
 * a list that got the focus back because people have chosen something in it by mouse.
 */
let reachedByKeyboard: EventTarget | null = null;
window.addEventListener('pointerdown', () => (reachedByKeyboard = null), true);
window.addEventListener('focusin', ({ target }) => (reachedByKeyboard = usesMouse() ? null : target));

/**
 * Runs the shortcuts of a workspace. Keys belong to somebody else while a dialog is open, while text is being written
 * or composed (Korean, Japanese), and where the focused control uses them itself. With a scope, they count when they
 * are aimed into it, or at nothing in particular (the page, its main area, or a button that was just clicked).
 */
export function useShortcuts(
  shortcuts: Readonly<Record<string, Shortcut>>,
  scope?: RefObject<HTMLElement | null>,
): void {
  const handle = useEffectEvent((event: KeyboardEvent) => {
    if (event.defaultPrevented || event.isComposing || event.keyCode === 229 || hasOpenModal(document)) return;
    const target = event.target instanceof Element ? event.target : null;
    if (!isInside(target, scope?.current)) return;
    const writing = isTextField(target);
    const shortcut = Object.values(shortcuts).find(
      (each) => (!writing || each.inTextFields) && matchesShortcut(event, each),
    );
    const isHeld = (target !== null && target === reachedByKeyboard) || isHeldSlider(target, event);
    if (!shortcut || (isHeld && ownsKey(target, event))) return;
    event.preventDefault();
    shortcut.run(event);
  });

  useEffect(() => {
    const listener = (event: KeyboardEvent) => handle(event);
    window.addEventListener('keydown', listener);
    return () => window.removeEventListener('keydown', listener);
  }, []);
}

function isInside(target: Element | null, scope: HTMLElement | null | undefined): boolean {
  if (!scope || !target || (target !== reachedByKeyboard && !isTextField(target))) return true;
  return scope.contains(target) || target === document.body || target.matches('main') || target.contains(scope);
}
