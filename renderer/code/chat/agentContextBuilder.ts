import type { LegacyBlock } from '../../agents/codeAgent/agentRequests';
import type { HistoryQuery, HistoryQueryResult } from '../../agents/codeAgent/codeQueries';
import type { ConversationBlock, RollingSummary } from '../../agents/sessions/chatSession';
import type { ProjectCodeGraph } from '../model/projectCodeGraph';

/** What goes with every turn; the manifest says which versions the body holds. */
export interface AgentTurnContext {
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
    recentMessages: LegacyBlock[];
  };
}

interface ConversationState {
  codeGraph: ProjectCodeGraph;
  blocks: readonly ConversationBlock[];
  summary?: RollingSummary;
}

export class AgentContextBuilder {
  build(_state: ConversationState): AgentTurnContext {
    throw new Error('Not built yet.');
  }

  /** Answers what the agent asks of earlier exchanges, query by query. */
  resolveHistory(_queries: readonly HistoryQuery[], _blocks: readonly ConversationBlock[]): HistoryQueryResult[] {
    throw new Error('Not built yet.');
  }
}
