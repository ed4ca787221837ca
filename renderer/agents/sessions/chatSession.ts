import { z } from 'zod';
import { JsonMap, PositiveInt } from '../../projects/model/recordValues';
import type { ChatMessage } from './chatMessage';

/** A question with its answer, as the code agent gets to see it in later turns. */
export const ConversationBlock = z.object({
  /** "block_" and the id of the answer. */
  blockId: z.string(),
  userMessageId: z.string(),
  userText: z.string(),
  assistantMessageId: z.string(),
  assistantText: z.string(),
  assistantSummary: z.string(),
  status: z.literal('completed'),
});
export type ConversationBlock = z.infer<typeof ConversationBlock>;

const ConversationTurn = z.object({
  userQuery: z.string(),
  assistantSummary: z.string(),
  changedPaths: z.array(z.string()),
  terminalStatus: z.string(),
  applyResult: z.string(),
});

/** What remains of the older blocks. A session without one has revision 0 and an empty snapshot. */
export const RollingSummary = z.object({
  revision: z.int().min(0),
  coveredThroughBlockId: z.string().optional(),
  /** Written and read by the service alone. */
  snapshot: JsonMap,
});
export type RollingSummary = z.infer<typeof RollingSummary>;

/** Everything of a session but what was said in it. */
export const ChatSessionHead = z.object({
  id: z.string(),
  title: z.string(),
  createdAt: z.string(),
  updatedAt: z.string().optional(),
  /** The session's work channel on the service; only in code chats. */
  remoteWorkspaceId: PositiveInt.optional(),
  turns: z.array(ConversationTurn).optional(),
  summary: RollingSummary.optional(),
});

export interface ChatSession extends z.infer<typeof ChatSessionHead> {
  /** In the order of the screen. */
  messages: ChatMessage[];
  conversationBlocks?: ConversationBlock[];
}

/** The sessions of one conversation scope. */
export interface ChatSessions {
  activeSessionId: string;
  sessions: ChatSession[];
}

/** Which conversation is meant: that of a project's plugin, or one of its planning conversations. */
export const ChatContext = z.object({
  projectId: z.string(),
  pluginType: z.string(),
  pluginName: z.string().optional(),
  /** The legacy work channel that may hold the conversation. */
  legacyWorkChannelId: z.string().optional(),
  /** The local work channel of a planning conversation, or "server-plan-<id>" of one that only the service has. */
  planningWorkChannelId: z.string().optional(),
  /** The same conversation's work channel on the service. */
  planningRemoteWorkspaceId: z.number().optional(),
});
export type ChatContext = z.infer<typeof ChatContext>;

/** The same for every way to name one conversation scope. */
export function chatScopeKey({ projectId, pluginType, planningWorkChannelId = '' }: ChatContext): string {
  return [projectId, pluginType, planningWorkChannelId].join(':');
}

export interface ChatSessionStore {
  /** null when nothing is stored yet. */
  load(context: ChatContext): Promise<ChatSessions | null>;
  /**
   * Never fails: false says that the disk did, and that the same should be tried again. `base` is what whoever saves has read
   * or saved last: what others have said since then stays.
   */
  save(context: ChatContext, sessions: ChatSessions, base?: readonly ChatSession[]): Promise<boolean>;
}

/** What was said is in no file. An answer would be paid for, and perhaps lost: nothing is asked of the service. */
export class MessageNotKept extends Error {
  override readonly name = 'MessageNotKept';

  constructor() {
    super(
      'Your message could not be saved in the project, so it was not sent. Is its folder there, and room on the disk?',
    );
  }
}
