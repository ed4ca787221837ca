import { useEffect } from 'react';

const isCutOff = ({ scrollWidth, clientWidth, scrollHeight, clientHeight }: Element): boolean =>
  scrollWidth > clientWidth || scrollHeight > clientHeight + 1;

/** What has no room on a card, in a list or on a tab shows whole while the mouse rests on it. */
export function useWholeNames(): void {
  useEffect(() => {
    const show = ({ target }: MouseEvent) => {
      const text = target instanceof Element ? target.closest<HTMLElement>('.truncate, [class*="line-clamp"]') : null;
      // Some have a title that says more.
      if (!text || (text.title !== '' && text.dataset.whole === undefined)) return;
      text.title = isCutOff(text) ? (text.textContent ?? '') : '';
      text.dataset.whole = '';
    };
    window.addEventListener('mouseover', show);
    return () => window.removeEventListener('mouseover', show);
  }, []);
}
