// What the service keeps of planning conversations.
import type { ApiClient } from '../../../core/api/apiClient';
import { serviceNow } from '../../../core/api/serviceClock';
import type { PluginStreamEvent } from '../../../core/pluginStreamEvent';
import { listChannelMessages, workChannelHistoryPath } from '../../../plugins/generation/channelHistory';
import { isOutcome } from '../../../plugins/generation/correlation';
import { type WorkChannelHistoryMessage, WorkChannelHistoryPage } from '../../../plugins/generation/serviceReplies';
import { listAllProjectHistory } from '../../../projects/model/projectHistory';
import { asFields, textOf } from '../../codeAgent/fields';
import type { ChatMessage, CurationMessage } from '../../sessions/chatMessage';
import type { PlanHistoryPage, SaidBefore } from '../planningAgent';
import { parseCurationRequest } from './planMessages';

const CATEGORY = 'GAME_DESIGN';
/** A request can take its time, and so can what is read of the service's clock. */
const JUST_NOW_MS = 10 * 60_000;

export async function readPlanHistoryPage(
  api: ApiClient,
  workChannelId: number,
  { cursor, limit = 100, signal }: { cursor?: number | null; limit?: number; signal?: AbortSignal } = {},
): Promise<PlanHistoryPage> {
  const path = workChannelHistoryPath(workChannelId, limit, { cursor });
  const { items, nextCursor = null, hasNext } = await api.get(path, WorkChannelHistoryPage, { signal });
  signal?.throwIfAborted();
  const [newest] = cursor ? [] : items;
  return {
    items: items.flatMap((message, index) => {
      // Questions wait for an answer as long as nothing was said after them.
      const questions = message === newest && toOpenQuestions(message);
      return questions || (toChatMessage(message, index) ?? []);
    }),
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

function toOpenQuestions({ id, role, content, ...message }: WorkChannelHistoryMessage): CurationMessage | null {
  const data = asFields(content);
  const turnId = message.work_channel_message_id;
  const interactionId = data && textOf(data, 'interaction_id', 'interactionId');
  if (role.toLowerCase() !== 'assistant' || data?.type !== 'curation_request' || !interactionId || turnId == null) {
    return null;
  }
  const questions = parseCurationRequest(data, interactionId, turnId);
  return questions && { ...questions, id: `history_${id ?? `${turnId}_questions`}` };
}

/** Messages differ in where they keep what was said. */
function extractMessageText(content: unknown): string {
  if (typeof content === 'string') return content;
  const fields = asFields(content);
  if (!fields) return '';
  const text = textOf(fields, 'text', 'message', 'content');
  return text ?? (Array.isArray(fields.content) ? fields.content.map(extractMessageText).join('') : '');
}

/** Where a turn stands in its conversation. */
export interface PlanTurnPlace {
  workChannelId: number;
  workChannelMessageId: number;
}

interface KnownTurn {
  /** In the form of the event that may have been missed; null before the end. */
  outcome: PluginStreamEvent | null;
  /** null where nobody knows. */
  askedAt: number | null;
}

/** A turn as its conversation tells it. */
export async function lookUpPlanTurn(
  api: ApiClient,
  { workChannelId, workChannelMessageId: turnId }: PlanTurnPlace,
): Promise<KnownTurn> {
  const isThere = ({ id, work_channel_message_id: turn }: WorkChannelHistoryMessage) =>
    (turn ?? id ?? turnId) <= turnId;
  const messages = await listChannelMessages(api, workChannelId, (items) => items.some(isThere));
  const ofTurn = messages.filter(({ work_channel_message_id: turn }) => turn === turnId);
  const own = ofTurn.find(({ role, status }) => role.toLowerCase() === 'assistant' && isOutcome(status));
  const askedAt = Date.parse(ofTurn.find(isOfUser)?.createdAt ?? '');
  return {
    askedAt: Number.isNaN(askedAt) ? null : askedAt,
    outcome: own
      ? { status: own.status, work_channel_id: workChannelId, work_channel_message_id: turnId, data: own.content }
      : null,
  };
}

const isOfUser = ({ role }: WorkChannelHistoryMessage) => role.toLowerCase() === 'user';

/** The user's first message in a conversation after the given one; null when there is none. */
export async function findNextTurn(
  api: ApiClient,
  workChannelId: number,
  lastTurnId: number,
): Promise<PlanTurnPlace | null> {
  const isKnown = ({ work_channel_message_id: turn }: WorkChannelHistoryMessage) => (turn ?? 0) <= lastTurnId;
  const messages = await listChannelMessages(api, workChannelId, (items) => items.some(isKnown));
  const next = messages.findLast((message) => isOfUser(message) && !isKnown(message));
  return next?.work_channel_message_id ? { workChannelId, workChannelMessageId: next.work_channel_message_id } : null;
}

/**
 * The turn that has begun a conversation with this text. `known` are the conversations that were there before: null when
 * there is no other, undefined when it can't be told which one it is.
 */
export async function findFirstTurn(
  api: ApiClient,
  remoteProjectId: number,
  { text, sentAt = serviceNow() }: Pick<SaidBefore, 'text' | 'sentAt'>,
  known: ReadonlySet<number | undefined>,
): Promise<PlanTurnPlace | null | undefined> {
  const history = await listAllProjectHistory(api, remoteProjectId, CATEGORY);
  const others = history.filter(({ workChannelId }) => workChannelId != null && !known.has(workChannelId));
  if (others.length === 0) return null;
  const begun = others.find(
    ({ role, content, createdAt }) =>
      role?.toLowerCase() !== 'assistant' &&
      extractMessageText(content).trim() === text.trim() &&
      Math.abs(sentAt - Date.parse(createdAt)) < JUST_NOW_MS,
  );
  return begun?.workChannelId ? ((await findNextTurn(api, begun.workChannelId, 0)) ?? undefined) : undefined;
}
