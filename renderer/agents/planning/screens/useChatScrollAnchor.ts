import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { hasScrolledBack } from '../../../ui';

/** Within so many pixels of the end, the view follows new messages. */
const NEAR_END = 80;
/** Within so many pixels of the start, older messages are loaded. */
const NEAR_START = 100;

const SHOWN_WITHIN_MS = 500;

interface ChatScrollAnchor {
  /** Names the conversation. */
  scope: string;
  /** A page of its history has arrived. */
  data: boolean;
  pages: number;
  hasMore: boolean;
  fetching: boolean;
  error: boolean;
  loadMore(): Promise<unknown>;
  /** The last message that was sent from here. */
  sent: string | undefined;
}

/** How far the messages can be scrolled. */
const reachOf = ({ scrollHeight, clientHeight }: HTMLElement) => scrollHeight - clientHeight;

const isNearEnd = (viewport: HTMLElement) => reachOf(viewport) - viewport.scrollTop < NEAR_END;

/** Keeps a conversation at its end while people read there, and what they read in place while older messages come in. */
export function useChatScrollAnchor(given: ChatScrollAnchor) {
  const { scope, data, pages, hasMore, fetching, error, loadMore, sent } = given;
  const [viewport, viewportRef] = useState<HTMLElement | null>(null);
  const [sentinel, olderTarget] = useState<HTMLElement | null>(null);
  const anchor = useRef({ scope, isShown: false, isAtEnd: true, reach: 0, top: 0, seen: new Set([sent]) });
  /** Older messages are on their way: how many pages there were before. */
  const pending = useRef<{ pages: number } | null>(null);

  useLayoutEffect(() => {
    if (!viewport) return;
    if (anchor.current.scope !== scope) {
      anchor.current = { scope, isShown: false, isAtEnd: true, reach: 0, top: 0, seen: new Set([sent]) };
      pending.current = null;
    }
    const { isShown, isAtEnd, seen } = anchor.current;
    // The list itself keeps in place what is being read.
    if (pending.current && pages > pending.current.pages) pending.current = null;
    else if ((!isShown && isAtEnd) || !seen.has(sent)) {
      viewport.scrollTop = viewport.scrollHeight;
      Object.assign(anchor.current, { isAtEnd: true, reach: reachOf(viewport), top: viewport.scrollTop });
    }
    seen.add(sent);
    anchor.current.isShown ||= data;
  }, [viewport, scope, data, pages, sent]);

  /**
   * For each change of a height: more was said, or the window or the composer has another size. It is called once the page is
   * laid out. Asking for heights at each word would have all of it laid out once more.
   */
  const keepAtEnd = () => {
    if (!viewport) return;
    anchor.current.reach = reachOf(viewport);
    if (anchor.current.isAtEnd && !pending.current) viewport.scrollTop = viewport.scrollHeight;
    anchor.current.top = viewport.scrollTop;
  };

  const requestOlder = async () => {
    if (!viewport || fetching || !hasMore || pending.current) return;
    const asked = { pages };
    pending.current = asked;
    await loadMore().catch(() => {});
    // Its messages are shown a moment later, unless somebody has said something meanwhile.
    setTimeout(() => {
      if (pending.current === asked) pending.current = null;
    }, SHOWN_WITHIN_MS);
  };
  useEffect(() => {
    if (error && !fetching) pending.current = null;
  }, [error, fetching]);

  const onSentinelSeen = useEffectEvent(() => {
    const isReady = anchor.current.isShown && !error && !fetching;
    if (isReady && viewport && viewport.scrollTop < NEAR_START) void requestOlder();
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: after every page the start may still be in view.
  useEffect(() => {
    if (!viewport || !sentinel) return;
    const observer = new IntersectionObserver(
      (entries) => entries.some(({ isIntersecting }) => isIntersecting) && onSentinelSeen(),
      { root: viewport, rootMargin: '80px 0px 0px 0px' },
    );
    observer.observe(sentinel);
    return () => observer.disconnect();
  }, [viewport, sentinel, data, pages, error, fetching]);

  return {
    viewport,
    viewportRef,
    olderTarget,
    requestOlder,
    keepAtEnd,
    onScroll: () => {
      if (!viewport) return;
      const isBack = hasScrolledBack(viewport, anchor.current.top);
      anchor.current.top = viewport.scrollTop;
      if (isBack) anchor.current.isAtEnd = false;
      // Another size makes the browser scroll as well, and nobody has left the end by that.
      else if (anchor.current.reach !== reachOf(viewport)) keepAtEnd();
      else anchor.current.isAtEnd = isNearEnd(viewport);
    },
  };
}
