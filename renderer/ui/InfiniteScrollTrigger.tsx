import { useEffect, useRef } from 'react';

interface InfiniteScrollTriggerProps {
  /** There is a further page. */
  enabled: boolean;
  /** A page is on its way. */
  loading: boolean;
  /** Changes with every page that arrived, for example the count of items so far. */
  progress: number;
  onLoadMore: () => void;
}

const AHEAD = '0px 0px 200px 0px';

/** Stands after the last item of a list and asks for the next page, once, shortly before the user gets there. */
export function InfiniteScrollTrigger({ enabled, loading, progress, onLoadMore }: InfiniteScrollTriggerProps) {
  const element = useRef<HTMLDivElement>(null);
  const loadMore = useRef(onLoadMore);
  useEffect(() => {
    loadMore.current = onLoadMore;
  });

  // biome-ignore lint/correctness/useExhaustiveDependencies: every page that arrives arms the trigger again.
  useEffect(() => {
    if (!enabled || loading || !element.current) return;
    let armed = true;
    const observer = new IntersectionObserver(
      (entries) => {
        if (!armed || !entries.some((entry) => entry.isIntersecting)) return;
        disarm();
        loadMore.current();
      },
      // The second is for lists that scroll inside the page: the first only enlarges the window.
      { rootMargin: AHEAD, scrollMargin: AHEAD },
    );
    const disarm = () => {
      armed = false;
      observer.disconnect();
    };
    observer.observe(element.current);
    return disarm;
  }, [enabled, loading, progress]);

  return <div ref={element} aria-hidden data-ui="infinite-scroll-trigger" className="h-px w-full" />;
}
