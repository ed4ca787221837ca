import { type RefObject, useEffect } from 'react';
import type { AppRoute } from '../core/appRoute';
import { keepFocus } from '../ui';

/** Two routes with the same key are the same screen, which may show another part of itself. */
function screenKey(route: AppRoute): string {
  switch (route.name) {
    case 'project':
      return `project ${route.projectId} ${route.tab}`;
    case 'global':
      return route.section;
    case 'account':
      return route.tab === 'pricing' ? 'pricing' : 'account';
    case 'public':
      return route.pathname;
    default:
      return route.name;
  }
}

/** Names the window after the screen and takes the focus along to a new one, for those who can't see it change. */
export function useScreenChange(content: RefObject<HTMLElement | null>, route: AppRoute, name: string): void {
  useEffect(() => keepFocus(document, () => content.current), [content]);

  useEffect(() => {
    document.title = name === 'QUORVEL' ? name : `${name} – QUORVEL`;
  }, [name]);

  const key = screenKey(route);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key says when the screen is another one.
  useEffect(() => {
    // When the application opens, the first Tab leads to the way past the sidebar.
    if (!navigator.userActivation?.hasBeenActive) return;
    const { activeElement } = document;
    // The screen has a better place for it, or a dialog holds it until it closes.
    const isTaken = activeElement?.closest('main, [role="dialog"]');
    if (!isTaken) content.current?.focus({ preventScroll: true });
  }, [key, content]);
}
