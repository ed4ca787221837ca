import { useEffect } from 'react';

/** Leaves room for the composer that lies over the end of the messages, however high it grows. */
export function useComposerRoom(viewport: HTMLElement | null, composer: HTMLElement | null): void {
  useEffect(() => {
    if (!viewport || !composer) return;
    const observer = new ResizeObserver(() => {
      const isAtEnd = viewport.scrollHeight - viewport.clientHeight - viewport.scrollTop < 2;
      viewport.style.setProperty('--composer-height', `${composer.offsetHeight}px`);
      if (isAtEnd) viewport.scrollTop = viewport.scrollHeight;
    });
    observer.observe(composer);
    return () => observer.disconnect();
  }, [viewport, composer]);
}
