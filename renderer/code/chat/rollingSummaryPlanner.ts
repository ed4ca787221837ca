import type { SummaryRequest } from '../../agents/codeAgent/agentRequests';
import type { SummaryResult } from '../../agents/codeAgent/unifiedAgent';
import type { ConversationBlock, RollingSummary } from '../../agents/sessions/chatSession';
import { RECENT_BLOCKS, toLegacyBlock } from './legacyBlock';

const MOST_SUMMARIZED_BLOCKS = 10;

interface SummarizedSession extends Pick<SummaryRequest, 'requestId' | 'localProjectId' | 'sessionId'> {
  blocks: readonly ConversationBlock[];
  summary?: RollingSummary;
}

/** Decides which exchanges are folded into the summary of a session, and which summary stands. */
export class RollingSummaryPlanner {
  completeTurn(
    blocks: readonly ConversationBlock[],
    turn: Omit<ConversationBlock, 'blockId' | 'status'>,
  ): { block: ConversationBlock; blocks: ConversationBlock[] } {
    const block: ConversationBlock = { ...turn, blockId: `block_${turn.assistantMessageId}`, status: 'completed' };
    return { block, blocks: [...blocks, block] };
  }

  /** null while no exchange is old enough. */
  planSummary({ blocks, summary, ...session }: SummarizedSession): SummaryRequest | null {
    const baseSummary = summary ?? { revision: 0, snapshot: {} };
    const covered = blocks.findIndex(({ blockId }) => blockId === baseSummary.coveredThroughBlockId);
    const older = blocks.slice(0, -RECENT_BLOCKS).slice(covered + 1, covered + 1 + MOST_SUMMARIZED_BLOCKS);
    return older.length > 0 ? { ...session, baseSummary, legacyBlocks: older.map(toLegacyBlock) } : null;
  }

  /** The summary to keep: the current one, unless the result was built on it. */
  applySummary(
    current: RollingSummary | undefined,
    { baseRevision, revision, coveredThroughBlockId, snapshot }: SummaryResult,
  ): RollingSummary | undefined {
    if ((current?.revision ?? 0) !== baseRevision) return current;
    return { revision, ...(coveredThroughBlockId && { coveredThroughBlockId }), snapshot };
  }
}
