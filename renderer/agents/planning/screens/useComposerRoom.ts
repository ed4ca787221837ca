import { useEffect, useEffectEvent } from 'react';

/** Leaves room for the composer that lies over the end of the messages, however high it grows. */
export function useComposerRoom(
  viewport: HTMLElement | null,
  composer: HTMLElement | null,
  keepAtEnd: () => void,
): void {
  const onResize = useEffectEvent(keepAtEnd);
  useEffect(() => {
    if (!viewport || !composer) return;
    const observer = new ResizeObserver(() => {
      viewport.style.setProperty('--composer-height', `${composer.offsetHeight}px`);
      onResize();
    });
    // The messages stand last.
    for (const element of [composer, viewport, viewport.lastElementChild]) {
      if (element) observer.observe(element, { box: 'border-box' });
    }
    return () => observer.disconnect();
  }, [viewport, composer]);
}
