// How a session is stored: not as lists, but as the events by which they came to be.
import { z } from 'zod';
import { ChatMessage } from './chatMessage';
import { type ChatSession, ChatSessionHead, ConversationBlock } from './chatSession';

const eventFields = { eventId: z.string(), sequence: z.int().min(1), occurredAt: z.string() };

const ConversationEvent = z.discriminatedUnion('kind', [
  z.object({ ...eventFields, kind: z.literal('message_recorded'), message: ChatMessage }),
  z.object({ ...eventFields, kind: z.literal('block_completed'), block: ConversationBlock }),
]);
type ConversationEvent = z.infer<typeof ConversationEvent>;

/** Every version so far. Those before the fourth have the lists in place of the events. */
export const ChatSessionsFile = z.object({
  schemaVersion: z.union([z.literal(1), z.literal(2), z.literal(3), z.literal(4)]),
  /** The session that was shown last. */
  activeSessionId: z.string(),
  sessions: z.array(
    ChatSessionHead.extend({
      messages: z.array(ChatMessage).optional(),
      conversationBlocks: z.array(ConversationBlock).optional(),
      conversationEvents: z.array(ConversationEvent).optional(),
    }),
  ),
});
export type ChatSessionsFile = z.infer<typeof ChatSessionsFile>;

/** An answer of which nothing has come yet isn't kept. */
function isRecordableMessage(message: ChatMessage): boolean {
  return message.role === 'user' || message.kind !== 'text' || message.text.trim() !== '';
}

type Conversation = Pick<ChatSession, 'messages' | 'conversationBlocks'>;

export function sessionToChatEvents({
  createdAt: occurredAt,
  messages,
  conversationBlocks = [],
}: Conversation & Pick<ChatSession, 'createdAt'>): ConversationEvent[] {
  const recorded = messages.filter(isRecordableMessage);
  return [
    ...recorded.map((message, index) => ({
      eventId: `message:${message.id}`,
      sequence: index + 1,
      occurredAt,
      kind: 'message_recorded' as const,
      message,
    })),
    ...conversationBlocks.map((block, index) => ({
      eventId: `block:${block.blockId}`,
      sequence: recorded.length + index + 1,
      occurredAt,
      kind: 'block_completed' as const,
      block,
    })),
  ];
}

/** A message or block that was recorded again stays at its place, as it was last. */
export function chatEventsToSession(events: readonly ConversationEvent[]): Required<Conversation> {
  const messages = new Map<string, ChatMessage>();
  const blocks = new Map<string, ConversationBlock>();
  for (const event of events.toSorted((one, other) => one.sequence - other.sequence)) {
    if (event.kind === 'block_completed') blocks.set(event.block.blockId, event.block);
    else if (isRecordableMessage(event.message)) messages.set(event.message.id, event.message);
  }
  return { messages: [...messages.values()], conversationBlocks: [...blocks.values()] };
}
