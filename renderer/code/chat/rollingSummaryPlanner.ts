import type { SummaryRequest } from '../../agents/codeAgent/agentRequests';
import type { SummaryResult } from '../../agents/codeAgent/unifiedAgent';
import type { ConversationBlock, RollingSummary } from '../../agents/sessions/chatSession';

interface SummarizedSession extends Pick<SummaryRequest, 'requestId' | 'localProjectId' | 'sessionId'> {
  blocks: readonly ConversationBlock[];
  summary?: RollingSummary;
}

export class RollingSummaryPlanner {
  completeTurn(
    _blocks: readonly ConversationBlock[],
    _turn: Omit<ConversationBlock, 'blockId' | 'status'>,
  ): { block: ConversationBlock; blocks: ConversationBlock[] } {
    throw new Error('Not built yet.');
  }

  /** null while no exchange is old enough. */
  planSummary(_session: SummarizedSession): SummaryRequest | null {
    throw new Error('Not built yet.');
  }

  /** The summary to keep: the current one, unless the result was built on it. */
  applySummary(_current: RollingSummary | undefined, _result: SummaryResult): RollingSummary | undefined {
    throw new Error('Not built yet.');
  }
}
