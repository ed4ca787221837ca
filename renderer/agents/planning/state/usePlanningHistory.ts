import { useQueryClient } from '@tanstack/react-query';
import { useEffect, useEffectEvent, useState } from 'react';
import { useStore } from 'zustand';
import { queryKeys, refreshQueries } from '../../../core/queryClient';
import { useCursorPagination } from '../../../plugins/workspace-kit/useCursorPagination';
import type { ChatMessage } from '../../sessions/chatMessage';
import type { ChatContext } from '../../sessions/chatSession';
import type { PlanningChat } from './planningChat';

const PAGE_SIZE = 100;

/** What was said in a conversation, with the service's history of it page by page. */
export function usePlanningHistory(chat: PlanningChat, context: ChatContext) {
  const said = useStore(chat.messages.state);
  const isBusy = useStore(chat.turns.state, ({ phase }) => phase === 'running');
  const queries = useQueryClient();
  const historyKey = queryKeys.plan.history(context.projectId, context.pluginType, context.planningWorkChannelId);
  const pages = useCursorPagination<ChatMessage, number | null>({
    queryKey: [...historyKey, 'pages'],
    initialPageParam: null,
    fetchPage: (cursor, signal) => chat.readHistory({ cursor, limit: PAGE_SIZE, signal }),
  });
  const { items, data, dataUpdatedAt } = pages;
  /** How many pages are shown. */
  const [historyPages, setHistoryPages] = useState(0);
  const isRead = said.phase === 'ready';
  const takePages = useEffectEvent(() => {
    if (data && chat.takeHistory(items.toReversed())) setHistoryPages(data.pages.length);
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for every answer of the service, also for an equal one.
  useEffect(() => {
    // Before, the project's copy would not know its place.
    if (isRead) takePages();
  }, [isRead, data, dataUpdatedAt]);
  // What was asked for while a turn ran knows nothing of it.
  const refresh = useEffectEvent(async () => {
    void refreshQueries(queries, [historyKey]);
    // The list of conversations shows what the project has.
    await chat.messages.written;
    await refreshQueries(queries, [queryKeys.plan.categoryHistory(context.projectId)]);
  });
  useEffect(() => (isBusy ? () => void refresh() : undefined), [isBusy]);

  const isReading = said.phase === 'reading';
  const loadError = said.phase === 'failed' ? said.error : null;
  return {
    messages: said.messages,
    historyLoading: isReading || pages.isPending,
    historyFetching: isReading || pages.isFetching,
    historyBlocked: !isRead || pages.isPending || (pages.isError && !data),
    historyError: pages.error ?? loadError,
    historyPageError: pages.isFetchNextPageError,
    historyPages,
    historyHasMore: pages.hasNextPage,
    loadOlderHistory: pages.loadMore,
    retryHistory: () => {
      if (loadError) void chat.messages.read();
      void pages.retry().catch(() => {});
    },
  };
}
