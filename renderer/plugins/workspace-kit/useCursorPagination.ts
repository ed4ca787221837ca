/*
 * Wraps an infinite query so that a list arrives cursor by cursor and is handed out as one flat
 * array. Pages flow from `fetchPage` into the query's data, and `items` is derived from there.
 * Overlapping `loadMore` calls for the same key share one promise, which a ref holds until it
 * settles.
 */
import { type QueryKey, useInfiniteQuery } from '@tanstack/react-query';
import { useMemo, useRef } from 'react';

interface CursorPage<Item, Cursor> {
  items: Item[];
  nextCursor?: Cursor | null;
  hasNext?: boolean;
}

interface CursorPagination<Item, Cursor> {
  queryKey: QueryKey;
  initialPageParam: Cursor;
  fetchPage(cursor: Cursor, signal: AbortSignal): Promise<CursorPage<Item, Cursor>>;
  enabled?: boolean;
}

/** A list that comes page by page. A repeated cursor ends it. */
export function useCursorPagination<Item, Cursor>({
  queryKey,
  initialPageParam,
  fetchPage,
  enabled = true,
}: CursorPagination<Item, Cursor>) {
  const query = useInfiniteQuery({
    queryKey,
    initialPageParam,
    enabled,
    queryFn: async ({ pageParam, signal }) => {
      const page = await fetchPage(pageParam as Cursor, signal);
      signal.throwIfAborted();
      return page;
    },
    // Null ends the list. If the cursors used so far are [a, b] and a page names a again, this
    // gives null, so looping cursors can't load forever.
    getNextPageParam: ({ nextCursor, hasNext }, _pages, _cursor, cursors) =>
      hasNext === false || nextCursor == null || cursors.includes(nextCursor) ? null : nextCursor,
  });
  const { data, hasNextPage, isFetching, isFetchNextPageError, fetchNextPage, refetch } = query;

  // Memoised, so that what is computed from the list is computed once for each page.
  const items = useMemo(() => data?.pages.flatMap((page) => page.items) ?? [], [data]);
  const key = JSON.stringify(queryKey);
  const loading = useRef<{ key: string; page: Promise<unknown> } | null>(null);

  const loadMore = (): Promise<unknown> => {
    if (loading.current?.key === key) return loading.current.page;
    if (!enabled || !hasNextPage || isFetching) return Promise.resolve();
    // The ref is cleared only while it still holds this promise; a late end under an old key must
    // not wipe the newer load.
    const page = fetchNextPage({ cancelRefetch: false }).finally(() => {
      if (loading.current?.page === page) loading.current = null;
    });
    loading.current = { key, page };
    return page;
  };

  return {
    ...query,
    items,
    loadMore,
    retry: (): Promise<unknown> => (isFetchNextPageError ? fetchNextPage() : refetch()),
  };
}
