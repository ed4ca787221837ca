import { serviceNow } from '../../../core/api/serviceClock';
import type { ChatMessage } from '../../sessions/chatMessage';
import type { ChatContext, ChatSessions } from '../../sessions/chatSession';

/** What the project keeps of a conversation: one session with everything that was said. */
export function planningSessions(
  { projectId, pluginType, planningWorkChannelId = 'default' }: ChatContext,
  { title, createdAt, messages }: { title: string; createdAt: string; messages: ChatMessage[] },
): ChatSessions {
  const id = ['planning', projectId, pluginType, planningWorkChannelId].join('-');
  // Other computers compare it with what the service has.
  const updatedAt = new Date(serviceNow()).toISOString();
  return { activeSessionId: id, sessions: [{ id, title, createdAt, updatedAt, messages }] };
}

/** The session that was shown last. */
export const activeSessionOf = (stored: ChatSessions | null) =>
  stored?.sessions.find(({ id }) => id === stored.activeSessionId);
