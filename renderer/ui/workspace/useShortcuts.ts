import { type RefObject, useEffect, useEffectEvent } from 'react';
import { hasOpenModal } from '../modalStack';
import { isTextField, matchesKeys, ownsKey, type Shortcut } from './shortcuts';

interface ShortcutScope {
  /** Keys count when they are aimed into this element, or at nothing in particular (the page or its main area). */
  scope?: RefObject<HTMLElement | null>;
  enabled?: boolean;
}

/**
 * Runs the shortcuts of a workspace. Keys belong to somebody else while a dialog is open, while text is being written or
 * composed (Korean, Japanese), and where the focused control uses them itself.
 */
export function useShortcuts(shortcuts: readonly Shortcut[], { scope, enabled = true }: ShortcutScope = {}): void {
  const handle = useEffectEvent((event: KeyboardEvent) => {
    if (event.defaultPrevented || event.isComposing || event.keyCode === 229 || hasOpenModal(document)) return;
    const target = event.target instanceof Element ? event.target : null;
    if (!isInside(target, scope?.current)) return;
    const writing = isTextField(target);
    const focusIsSeen = target?.matches(':focus-visible') ?? false;
    const shortcut = shortcuts.find(
      ({ keys, enabled: isOn = true, inTextFields }) =>
        isOn &&
        (!writing || inTextFields) &&
        (typeof keys === 'string' ? [keys] : keys).some((each) => matchesKeys(event, each)),
    );
    if (!shortcut || (focusIsSeen && ownsKey(target, event))) return;
    event.preventDefault();
    shortcut.run(event);
  });

  useEffect(() => {
    if (!enabled) return;
    const listener = (event: KeyboardEvent) => handle(event);
    window.addEventListener('keydown', listener);
    return () => window.removeEventListener('keydown', listener);
  }, [enabled]);
}

function isInside(target: Element | null, scope: HTMLElement | null | undefined): boolean {
  if (!scope || !target) return true;
  return scope.contains(target) || target === document.body || target.matches('main') || target.contains(scope);
}
