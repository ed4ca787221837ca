// What the service keeps of planning conversations.
import type { ApiClient } from '../../../core/api/apiClient';
import { serviceNow } from '../../../core/api/serviceClock';
import type { PluginStreamEvent } from '../../../core/pluginStreamEvent';
import { holdsQuestion, listChannelMessages, workChannelHistoryPath } from '../../../plugins/generation/channelHistory';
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
  const messages = inOrder(items);
  const [newest] = cursor ? [] : messages;
  return {
    items: messages.flatMap((message, index) => {
      const questions = toQuestions(message);
      // Questions wait for an answer as long as nothing was said after them.
      if (questions) return message === newest ? questions : { ...questions, answers: {} };
      return toChatMessage(message, index) ?? [];
    }),
    nextCursor,
    hasNext: hasNext ?? nextCursor !== null,
  };
}

/** Newest first. The service may list what people said behind its answer: each turn comes back into the order of its times. */
function inOrder(listed: readonly WorkChannelHistoryMessage[]): WorkChannelHistoryMessage[] {
  const turns: WorkChannelHistoryMessage[][] = [];
  for (const message of listed) {
    const turnId = message.work_channel_message_id;
    const turn = turns.at(-1);
    if (turn && turnId != null && turn[0]?.work_channel_message_id === turnId) turn.push(message);
    else turns.push([message]);
  }
  return turns.flatMap((turn) => turn.toSorted(byTime));
}

function byTime(one: WorkChannelHistoryMessage, other: WorkChannelHistoryMessage): number {
  const later = Date.parse(other.createdAt) - Date.parse(one.createdAt);
  // What the agent answers at once has the same time.
  return Number.isNaN(later) ? 0 : later || Number(isOfUser(one)) - Number(isOfUser(other));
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

/** Which questions a message, or an event of the stream, holds. */
export function interactionIn(content: unknown): string | null {
  const data = asFields(content);
  return data && holdsQuestion({ content }) ? textOf(data, 'interaction_id', 'interactionId') : null;
}

function toQuestions({ id, role, content, ...message }: WorkChannelHistoryMessage): CurationMessage | null {
  const turnId = message.work_channel_message_id;
  const interactionId = interactionIn(content);
  if (role.toLowerCase() !== 'assistant' || !interactionId || turnId == null) return null;
  const questions = parseCurationRequest(content, interactionId, turnId);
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
  /** The questions that it answers. It can have their number, and then only what follows them belongs to it. */
  answered?: string;
}

interface KnownTurn {
  /** In the form of the event that may have been missed; null before the end. */
  outcome: PluginStreamEvent | null;
  /** null where nobody knows. */
  askedAt: number | null;
}

/** The messages that follow these questions; all where they aren't kept. The newest stand first. */
function after(answered: string | undefined, messages: readonly WorkChannelHistoryMessage[]) {
  const asked = messages.findIndex(({ content }) => answered !== undefined && interactionIn(content) === answered);
  return { isFound: asked >= 0, messages: asked < 0 ? messages : messages.slice(0, asked) };
}

/** A turn as its conversation tells it. */
export async function lookUpPlanTurn(
  api: ApiClient,
  { workChannelId, workChannelMessageId: turnId, answered }: PlanTurnPlace,
): Promise<KnownTurn> {
  const isThere = ({ id, work_channel_message_id: turn }: WorkChannelHistoryMessage) =>
    (turn ?? id ?? turnId) <= turnId;
  const listed = inOrder(await listChannelMessages(api, workChannelId, (items) => items.some(isThere)));
  // What follows an answer can have the number of the questions, or one of its own.
  const ofTurn = after(answered, listed).messages.filter(
    ({ work_channel_message_id: turn }) => turn === turnId || (answered !== undefined && turn && turn > turnId),
  );
  const ends = ofTurn.filter(
    (message, index) =>
      message.role.toLowerCase() === 'assistant' &&
      isOutcome(message.status) &&
      // Questions end nothing once they are answered, whatever their status.
      !(holdsQuestion(message) && ofTurn.slice(0, index).some(isOfUser)),
  );
  // More may have been said on the way to the answer, which comes last. What has a later number answers something else.
  const turn = ends.at(-1)?.work_channel_message_id;
  const own = ends.find((message) => message.work_channel_message_id === turn);
  const askedAt = Date.parse(ofTurn.find(isOfUser)?.createdAt ?? '');
  return {
    askedAt: Number.isNaN(askedAt) ? null : askedAt,
    outcome: own
      ? {
          status: own.status,
          work_channel_id: workChannelId,
          work_channel_message_id: own.work_channel_message_id,
          data: own.content,
        }
      : null,
  };
}

const isOfUser = ({ role }: WorkChannelHistoryMessage) => role.toLowerCase() === 'user';

/** The user's first message after the given turn, or after the questions that it answers; null when there is none. */
export async function findNextTurn(
  api: ApiClient,
  workChannelId: number,
  lastTurnId: number,
  answered?: string,
): Promise<PlanTurnPlace | null> {
  const isKnown = ({ work_channel_message_id: turn }: WorkChannelHistoryMessage) => (turn ?? 0) <= lastTurnId;
  const { isFound, messages } = after(
    answered,
    inOrder(await listChannelMessages(api, workChannelId, (items) => items.some(isKnown))),
  );
  const next = messages.findLast((message) => isOfUser(message) && (isFound || !isKnown(message)));
  const workChannelMessageId = next?.work_channel_message_id;
  return workChannelMessageId ? { workChannelId, workChannelMessageId, answered } : null;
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
