/*
 * Holds chat sessions in a Map under the string that chatScopeKey makes of a context, so contexts
 * with the same key share one entry, and a save replaces it.
 */
import {
  type ChatContext,
  type ChatSessionStore,
  type ChatSessions,
  chatScopeKey,
} from '../agents/sessions/chatSession';

/** Keeps conversations as long as the page lives. */
export class MemoryChatSessionStore implements ChatSessionStore {
  private readonly stored = new Map<string, ChatSessions>();

  async load(context: ChatContext): Promise<ChatSessions | null> {
    return this.stored.get(chatScopeKey(context)) ?? null;
  }

  async save(context: ChatContext, sessions: ChatSessions): Promise<boolean> {
    this.stored.set(chatScopeKey(context), sessions);
    return true;
  }
}
