import type { LegacyBlock } from '../../agents/codeAgent/agentRequests';
import type { ConversationBlock } from '../../agents/sessions/chatSession';

/** The exchanges that the agent gets word for word; what is older goes into the summary. */
export const RECENT_BLOCKS = 5;

export function toLegacyBlock(block: ConversationBlock): LegacyBlock {
  return {
    blockId: block.blockId,
    status: 'completed',
    user: { messageId: block.userMessageId, text: block.userText },
    assistant: {
      messageId: block.assistantMessageId,
      resultType: 'answer',
      text: block.assistantText,
      summary: block.assistantSummary,
    },
  };
}
