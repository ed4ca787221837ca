// What the service keeps of planning conversations.
import type { ApiClient } from '../../../core/api/apiClient';
import type { PluginStreamEvent } from '../../../core/pluginStreamEvent';
import { pluginTypeForServerKey } from '../../../core/plugins/pluginServerKeys';
import { listChannelMessages, workChannelHistoryPath } from '../../../plugins/generation/channelHistory';
import { isOutcome } from '../../../plugins/generation/correlation';
import { type WorkChannelHistoryMessage, WorkChannelHistoryPage } from '../../../plugins/generation/serviceReplies';
import { listAllProjectHistory } from '../../../projects/model/projectHistory';
import { asFields, textOf } from '../../codeAgent/fields';
import type { ChatMessage } from '../../sessions/chatMessage';
import type { PlanConversation, PlanHistoryPage } from '../planningAgent';

const CATEGORY = 'GAME_DESIGN';
const PREVIEW_LENGTH = 200;

/** The conversations of a project's plugin, the one with the newest message first. */
export async function listPlanConversations(
  api: ApiClient,
  remoteProjectId: number,
  pluginType: string,
): Promise<PlanConversation[]> {
  const conversations = new Map<number, PlanConversation>();
  for (const entry of await listAllProjectHistory(api, remoteProjectId, CATEGORY)) {
    const { workChannelId, workChannelName, pluginKey, pluginTitle, content, createdAt } = entry;
    if (workChannelId == null || !pluginKey || pluginTypeForServerKey(pluginKey) !== pluginType) continue;
    const known = conversations.get(workChannelId);
    if (known) {
      known.messageCount += 1;
      continue;
    }
    const name = workChannelName || pluginTitle;
    const preview = typeof content.text === 'string' ? content.text.slice(0, PREVIEW_LENGTH) : name;
    conversations.set(workChannelId, {
      workspaceId: workChannelId,
      name,
      updatedAt: createdAt,
      messageCount: 1,
      preview,
    });
  }
  return [...conversations.values()];
}

export async function readPlanHistoryPage(
  api: ApiClient,
  workChannelId: number,
  { cursor, limit = 100, signal }: { cursor?: number | null; limit?: number; signal?: AbortSignal } = {},
): Promise<PlanHistoryPage> {
  const path = workChannelHistoryPath(workChannelId, limit, { cursor });
  const { items, nextCursor = null, hasNext } = await api.get(path, WorkChannelHistoryPage, { signal });
  signal?.throwIfAborted();
  return {
    items: items.flatMap((message, index) => toChatMessage(message, index) ?? []),
    nextCursor,
    hasNext: hasNext ?? nextCursor !== null,
  };
}

function toChatMessage(message: WorkChannelHistoryMessage, index: number): ChatMessage | null {
  const { id, work_channel_message_id: turnId, createdAt } = message;
  const role = message.role.toLowerCase();
  const text = extractMessageText(message.content).trim();
  if ((role !== 'user' && role !== 'assistant') || !text) return null;
  return {
    id: `history_${id ?? `${turnId ?? createdAt}_${role}_${index}`}`,
    role,
    kind: 'text',
    text,
    ...(turnId != null && { workChannelMessageId: turnId }),
  };
}

/** Messages differ in where they keep what was said. */
function extractMessageText(content: unknown): string {
  if (typeof content === 'string') return content;
  const fields = asFields(content);
  if (!fields) return '';
  const text = textOf(fields, 'text', 'message', 'content');
  return text ?? (Array.isArray(fields.content) ? fields.content.map(extractMessageText).join('') : '');
}

/** The end of a turn as its conversation tells it, in the form of the event that may have been missed; null before it. */
export async function lookUpPlanOutcome(
  api: ApiClient,
  { workChannelId, workChannelMessageId: turnId }: { workChannelId: number; workChannelMessageId: number },
): Promise<PluginStreamEvent | null> {
  const isThere = ({ id, work_channel_message_id: turn }: WorkChannelHistoryMessage) =>
    (turn ?? id ?? turnId) <= turnId;
  const messages = await listChannelMessages(api, workChannelId, (items) => items.some(isThere));
  const own = messages.find(
    ({ role, status, work_channel_message_id: turn }) =>
      role.toLowerCase() === 'assistant' && turn === turnId && isOutcome(status),
  );
  return own
    ? { status: own.status, work_channel_id: workChannelId, work_channel_message_id: turnId, data: own.content }
    : null;
}
