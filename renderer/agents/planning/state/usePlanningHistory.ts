import { useQueryClient } from '@tanstack/react-query';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { queryKeys } from '../../../core/queryClient';
import { useServices } from '../../../core/services';
import { useCursorPagination } from '../../../plugins/workspace-kit/useCursorPagination';
import type { ChatMessage } from '../../sessions/chatMessage';
import type { ChatContext } from '../../sessions/chatSession';
import { mergePlanningMessages } from './mergePlanningMessages';
import { activeSessionOf, planningSessions, turnScopeOf } from './planningScope';
import { withMissingTurns } from './withMissingTurns';

const SAVE_AFTER_MS = 400;
const PAGE_SIZE = 100;

export type ChangeMessages = (messages: readonly ChatMessage[]) => ChatMessage[];

/**
 * What was said in a conversation: the project's copy, joined with the service's history. `onMissedAnswer` tells of an
 * answer that came while nobody was here.
 */
export function usePlanningHistory(channelName: string, context: ChatContext | undefined, onMissedAnswer: () => void) {
  const { planningAgent: agent, chatSessions } = useServices();
  const queries = useQueryClient();
  const scope = turnScopeOf(context);
  const [messages, show] = useState<readonly ChatMessage[]>(() => agent.createInitialMessages(channelName));
  const [hydrated, setHydrated] = useState(context === undefined);
  const [loadError, setLoadError] = useState<Error | null>(null);
  const [reloads, setReloads] = useState(0);
  const [historyPages, setHistoryPages] = useState(0);

  /** The messages as they are, also between two renders. */
  const latest = useRef(messages);
  /** Counts what was said here: a history that was asked for before knows nothing of it. */
  const edits = useRef(0);
  const fetchedAt = useRef(0);
  const createdAt = useRef(new Date().toISOString());
  const saving = useRef<{ isDirty: boolean; isStored: boolean; timer?: ReturnType<typeof setTimeout> }>({
    isDirty: false,
    isStored: false,
  });

  const apply = (change: ChangeMessages) => {
    latest.current = change(latest.current);
    show(latest.current);
  };
  const setMessages = (change: ChangeMessages) => {
    edits.current += 1;
    saving.current.isDirty = true;
    apply(change);
    clearTimeout(saving.current.timer);
    saving.current.timer = setTimeout(save, SAVE_AFTER_MS);
  };

  const save = async () => {
    clearTimeout(saving.current.timer);
    const isWorthIt = saving.current.isStored || latest.current.some(({ role }) => role === 'user');
    if (!context || !saving.current.isDirty || !isWorthIt) return;
    const edit = edits.current;
    const session = { title: channelName, createdAt: createdAt.current, messages: [...latest.current] };
    const isSaved = await chatSessions.save(context, planningSessions(context, session)).catch(() => false);
    if (!isSaved) {
      console.warn('Could not save planning history.');
      return;
    }
    saving.current.isStored = true;
    if (edits.current === edit) saving.current.isDirty = false;
    void queries.invalidateQueries({ queryKey: queryKeys.plan.categoryHistory(context.projectId) });
  };
  const saveNow = useEffectEvent(() => void save());
  useEffect(() => () => saveNow(), []);

  const load = useEffectEvent(async (isCurrent: () => boolean) => {
    if (!context) return;
    const edit = edits.current;
    try {
      const session = activeSessionOf(await chatSessions.load(context));
      saving.current.isStored = session !== undefined;
      if (!isCurrent() || !session || edits.current !== edit) return;
      createdAt.current = session.createdAt;
      apply((shown) => mergePlanningMessages(session.messages, shown));
    } catch (error) {
      if (isCurrent()) setLoadError(error as Error);
    } finally {
      if (isCurrent()) setHydrated(true);
    }
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: each reload asks the disk again.
  useEffect(() => {
    let isCurrent = true;
    void load(() => isCurrent);
    return () => {
      isCurrent = false;
    };
  }, [scope, reloads]);

  const historyKey = context
    ? queryKeys.plan.history(context.projectId, context.pluginType, context.planningWorkChannelId)
    : ['plan', 'history', 'none'];
  const pages = useCursorPagination<ChatMessage, number | null>({
    queryKey: [...historyKey, 'pages'],
    initialPageParam: null,
    enabled: context !== undefined,
    fetchPage: async (cursor, signal) => {
      fetchedAt.current = edits.current;
      return agent.listMessages(context!, { cursor, limit: PAGE_SIZE, signal });
    },
  });
  const { items, data, dataUpdatedAt } = pages;
  const takeHistory = useEffectEvent(() => {
    if (!data || edits.current !== fetchedAt.current) return;
    const history = items.toReversed();
    const shown = withMissingTurns(latest.current, history);
    const missed = hasAnswerFor(shown, history);
    apply(() => mergePlanningMessages(shown, history));
    setHistoryPages(data.pages.length);
    if (missed) onMissedAnswer();
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for every answer of the service, also for an equal one.
  useEffect(() => {
    // Before, the project's copy would not know its place.
    if (hydrated) takeHistory();
  }, [hydrated, data, dataUpdatedAt]);

  const isFirstPagePending = context !== undefined && pages.isPending;
  return {
    messages,
    setMessages,
    /** Keeps what has just been said: after a moment it could be too late. */
    saveMessages: () => void save(),
    hydrated,
    historyLoading: !hydrated || isFirstPagePending,
    historyFetching: !hydrated || pages.isFetching,
    historyBlocked: !hydrated || isFirstPagePending || loadError !== null || (pages.isError && !data),
    historyError: pages.error ?? loadError,
    historyPageError: pages.isFetchNextPageError,
    /** Those whose messages are shown. */
    historyPages,
    historyHasMore: pages.hasNextPage,
    loadOlderHistory: pages.loadMore,
    refreshHistory: async () => {
      await queries.cancelQueries({ queryKey: historyKey });
      await queries.invalidateQueries({ queryKey: historyKey });
    },
    retryHistory: () => {
      if (loadError) {
        setLoadError(null);
        setHydrated(false);
        setReloads((count) => count + 1);
      }
      void pages.retry().catch(() => {});
    },
  };
}

/** Whether the history answers a message that has no answer here yet. */
function hasAnswerFor(shown: readonly ChatMessage[], history: readonly ChatMessage[]): boolean {
  const turnsOf = (messages: readonly ChatMessage[], wanted: ChatMessage['role']) =>
    new Set(
      messages.flatMap(({ role, workChannelMessageId }) => (role === wanted ? (workChannelMessageId ?? []) : [])),
    );
  const answered = turnsOf(shown, 'assistant');
  const answers = turnsOf(history, 'assistant');
  return [...turnsOf(shown, 'user')].some((turn) => !answered.has(turn) && answers.has(turn));
}
