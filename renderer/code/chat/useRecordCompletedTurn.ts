import { type Dispatch, type SetStateAction, useRef } from 'react';
import type { UnifiedAgent } from '../../agents/codeAgent/unifiedAgent';
import type { ChatSession, ConversationBlock, RollingSummary } from '../../agents/sessions/chatSession';
import { RollingSummaryPlanner } from './rollingSummaryPlanner';
import { withSession } from './withSession';

interface Options {
  unifiedAgent: Pick<UnifiedAgent, 'summarize'> | null;
  localProjectId: string;
  nextId(): string;
  setSessions: Dispatch<SetStateAction<ChatSession[]>>;
}

/** `blocks` and `summary` are those that the turn began with. */
interface CompletedTurn extends Omit<ConversationBlock, 'blockId' | 'status'> {
  sessionId: string;
  blocks: readonly ConversationBlock[];
  summary?: RollingSummary;
}

const planner = new RollingSummaryPlanner();

/** Keeps each answered question for later turns, and has the older ones summed up. */
export function useRecordCompletedTurn({ unifiedAgent, localProjectId, nextId, setSessions }: Options) {
  const summarizing = useRef(new Set<string>());

  return async ({ sessionId, blocks: earlier, summary, ...turn }: CompletedTurn): Promise<void> => {
    const { block, blocks } = planner.completeTurn(earlier, turn);
    setSessions(
      withSession(sessionId, (session) => ({
        ...session,
        conversationBlocks: [...(session.conversationBlocks ?? []), block],
      })),
    );
    if (!unifiedAgent || !localProjectId || summarizing.current.has(sessionId)) return;
    const requestId = `req-summary-${nextId()}`;
    const request = planner.planSummary({ requestId, localProjectId, sessionId, blocks, summary });
    if (!request) return;
    summarizing.current.add(sessionId);
    try {
      const result = await unifiedAgent.summarize(request);
      setSessions(
        withSession(sessionId, (session) => {
          const next = planner.applySummary(session.summary, result);
          return next === session.summary ? session : { ...session, summary: next };
        }),
      );
    } catch (error) {
      console.warn('Could not update the local rolling summary.', error);
    } finally {
      summarizing.current.delete(sessionId);
    }
  };
}
