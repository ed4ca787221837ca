/*
 * Adds an answered turn to the session's conversation blocks, then asks the agent to sum up older
 * ones if the planner finds a need. The block is stored before the request is planned, because
 * planning reads the blocks back from the history. The summary runs on its own, so `add` returns
 * without waiting for it.
 */
import type { UnifiedAgent } from '../../agents/codeAgent/unifiedAgent';
import type { ConversationBlock } from '../../agents/sessions/chatSession';
import type { ChatHistory } from './chatHistory';
import { RollingSummaryPlanner } from './rollingSummaryPlanner';

interface Parts {
  agent: Pick<UnifiedAgent, 'summarize'>;
  history: ChatHistory;
  projectId: string;
  newId(): string;
}

const planner = new RollingSummaryPlanner();

/** Keeps each answered question for later turns, and has the older ones summed up. */
export class CompletedTurns {
  /** One summary for each session at a time. */
  private readonly summarizing = new Set<string>();

  constructor(private readonly parts: Parts) {}

  add(sessionId: string, turn: Omit<ConversationBlock, 'blockId' | 'status'>): void {
    const { history } = this.parts;
    const earlier = history.find(sessionId)?.conversationBlocks ?? [];
    // After a restart its outcome can come as a duplicate.
    if (earlier.some(({ assistantMessageId }) => assistantMessageId === turn.assistantMessageId)) return;
    const { blocks } = planner.completeTurn(earlier, turn);
    history.changeSession(sessionId, (session) => ({ ...session, conversationBlocks: blocks }));
    void this.summarize(sessionId);
  }

  private async summarize(sessionId: string): Promise<void> {
    const { agent, history, projectId, newId } = this.parts;
    const { conversationBlocks: blocks = [], summary } = history.find(sessionId) ?? {};
    const requestId = `req-summary-${newId()}`;
    const request = planner.planSummary({ requestId, localProjectId: projectId, sessionId, blocks, summary });
    // A turn that ends during a request is not queued. Its block is already stored, so planning
    // after a later turn can take it in.
    if (!request || this.summarizing.has(sessionId)) return;
    this.summarizing.add(sessionId);
    try {
      const result = await agent.summarize(request);
      history.changeSession(sessionId, (session) => {
        // Compares with the summary as it is now, not as it was when requested. Getting the same
        // object back means that the result was not taken, and the session stays untouched.
        const next = planner.applySummary(session.summary, result);
        return next === session.summary ? session : { ...session, summary: next };
      });
    } catch (error) {
      console.warn('Could not update the local rolling summary.', error);
    } finally {
      // Also after a failure, or the session would never be summed up again.
      this.summarizing.delete(sessionId);
    }
  }
}
