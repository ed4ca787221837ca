import type { LegacyBlock } from '../../agents/codeAgent/agentRequests';
import { type HistoryQuery, type HistoryQueryResult, notFoundHistoryResult } from '../../agents/codeAgent/codeQueries';
import type { ConversationBlock, RollingSummary } from '../../agents/sessions/chatSession';
import type { ProjectCodeGraph } from '../model/projectCodeGraph';
import { RECENT_BLOCKS, toLegacyBlock } from './legacyBlock';

const MOST_FOUND_BLOCKS = 20;

/** What goes with every turn; the manifest says which versions the body holds. */
interface AgentTurnContext {
  manifest: {
    userProfile: { revision: number };
    codeGraph: { graphVersion: number; truncated: boolean };
    summary: { revision: number; coveredThroughBlockId?: string };
    recentMessages: { firstBlockId?: string; lastBlockId?: string };
  };
  body: {
    userProfile: object;
    codeGraph: ProjectCodeGraph;
    summary: RollingSummary['snapshot'];
    /** Oldest first. */
    recentMessages: LegacyBlock[];
  };
}

interface Conversation {
  codeGraph: ProjectCodeGraph;
  blocks: readonly ConversationBlock[];
  summary?: RollingSummary;
}

/** Decides what the code agent knows of the folder and of the conversation. */
export class AgentContextBuilder {
  build({ codeGraph, blocks, summary = { revision: 0, snapshot: {} } }: Conversation): AgentTurnContext {
    const recentMessages = blocks.slice(-RECENT_BLOCKS).map(toLegacyBlock);
    const [first, last] = [recentMessages[0], recentMessages.at(-1)];
    const { revision, coveredThroughBlockId, snapshot } = summary;
    return {
      manifest: {
        userProfile: { revision: 0 },
        codeGraph: { graphVersion: codeGraph.graphVersion, truncated: codeGraph.truncated },
        summary: { revision, ...(coveredThroughBlockId && { coveredThroughBlockId }) },
        recentMessages: first && last ? { firstBlockId: first.blockId, lastBlockId: last.blockId } : {},
      },
      body: { userProfile: {}, codeGraph, summary: snapshot, recentMessages },
    };
  }

  /** Answers what the agent asks of earlier exchanges, query by query. Without a text to look for, all are meant. */
  resolveHistory(queries: readonly HistoryQuery[], blocks: readonly ConversationBlock[]): HistoryQueryResult[] {
    return queries.map(({ queryId, query = '' }) => {
      const sought = query.trim().toLowerCase();
      const found = blocks
        .filter(({ userText, assistantText }) => `${userText}\n${assistantText}`.toLowerCase().includes(sought))
        .slice(-MOST_FOUND_BLOCKS);
      if (found.length === 0) return notFoundHistoryResult(queryId);
      return {
        queryId,
        status: 'ok',
        blocks: found.map(({ blockId, userMessageId, userText, assistantMessageId, assistantText }) => ({
          blockId,
          user: { messageId: userMessageId, text: userText },
          assistant: { messageId: assistantMessageId, text: assistantText },
        })),
        totalMatches: found.length,
        truncated: false,
      };
    });
  }
}
