// The history that the service keeps of each work channel: what has come of every request, also of those whose event was
// missed.
import type { ApiClient } from '../../core/api/apiClient';
import { unlessNotFound } from '../../core/api/apiError';
import { noteDeletedMessages } from '../history/serverHistory';
import { isOutcome } from './correlation';
import type { RequestIdentity } from './generationErrors';
import { MediaResult, type WorkChannelHistoryMessage, WorkChannelHistoryPage } from './serviceReplies';

interface HistoryQuery {
  category?: string;
  sortOrder?: 'asc' | 'desc';
  cursor?: number | null;
}

export function workChannelHistoryPath(
  workChannelId: number,
  limit = 20,
  { category, sortOrder = 'desc', cursor }: HistoryQuery = {},
): string {
  const query = new URLSearchParams({
    ...(category && { category }),
    sort_order: sortOrder,
    limit: String(limit),
    ...(cursor && cursor > 0 && { cursor: String(cursor) }),
  });
  return `/ai-workspace/work-channels/${workChannelId}/history?${query}`;
}

interface CursorPage<Item, Cursor> {
  items: readonly Item[];
  nextCursor?: Cursor | null;
  hasNext?: boolean | null;
}

const MOST_PAGES = 1000;

/** Reads the pages of a list until there are enough items. A repeated cursor ends it. */
async function collectCursorPages<Item, Cursor>(
  loadPage: (cursor: Cursor | undefined) => Promise<CursorPage<Item, Cursor>>,
  isEnough: (items: readonly Item[]) => boolean,
): Promise<Item[]> {
  const found: Item[] = [];
  const used = new Set<Cursor>();
  let cursor: Cursor | undefined;
  for (let page = 0; page < MOST_PAGES; page += 1) {
    const { items, nextCursor, hasNext } = await loadPage(cursor);
    found.push(...items);
    if (isEnough(items) || hasNext === false || nextCursor == null || used.has(nextCursor)) break;
    used.add(nextCursor);
    cursor = nextCursor;
  }
  return found;
}

const PAGE_SIZE = 50;

/** Newest first, from the cursor on. */
export function readChannelPage(api: ApiClient, workChannelId: number, cursor?: number, limit = PAGE_SIZE) {
  return api.get(workChannelHistoryPath(workChannelId, limit, { cursor }), WorkChannelHistoryPage);
}

/** Whether it was deleted elsewhere. That a request is answered with 404 doesn't say so: something else may be missing. */
export async function isChannelDeleted(api: ApiClient, workChannelId: number): Promise<boolean> {
  return !(await readChannelPage(api, workChannelId, undefined, 1).catch(unlessNotFound));
}

/** What the channel holds, newest first, as far down as is enough. */
export function listChannelMessages(
  api: ApiClient,
  workChannelId: number,
  isEnough: (items: readonly WorkChannelHistoryMessage[]) => boolean,
): Promise<WorkChannelHistoryMessage[]> {
  const loadPage = (cursor?: number) => readChannelPage(api, workChannelId, cursor);
  return collectCursorPages(loadPage, (items) => items.length === 0 || isEnough(items));
}

/** The id that a message is known by elsewhere. Entries of a history may have ids of their own beside it. */
export const messageIdOf = ({ id, work_channel_message_id }: WorkChannelHistoryMessage) =>
  work_channel_message_id ?? id;

const isMessage = (id: number) => (message: WorkChannelHistoryMessage) => messageIdOf(message) === id;

/** Questions to people are messages too. That they are completed ends nothing: the work goes on with the answers. */
export const holdsQuestion = ({ content }: Pick<WorkChannelHistoryMessage, 'content'>): boolean =>
  typeof content === 'object' && content !== null && 'type' in content && content.type === 'curation_request';

export const hasResult = (content: unknown): boolean => Boolean(MediaResult.safeParse(content).data?.result);

/** Whatever else the assistant says: only this is what was asked for. */
export const isResult = ({ role, status, content }: WorkChannelHistoryMessage) =>
  role === 'assistant' && status === 'completed' && hasResult(content);

/** With a result, or with a failure. */
export const hasEnded = (message: WorkChannelHistoryMessage): boolean =>
  isResult(message) || (isOutcome(message.status) && message.status !== 'completed');

/** The messages down to all that stand under the wanted number, or could. */
export function listMessagesDownTo(api: ApiClient, workChannelId: number, wanted: number) {
  const isOlder = (message: WorkChannelHistoryMessage) => (messageIdOf(message) ?? wanted) < wanted;
  return listChannelMessages(api, workChannelId, (items) => items.some(isOlder));
}

/** The result, failure or question among the messages with one id: what the service said on the way has it too. */
export const findAnswer = (own: readonly WorkChannelHistoryMessage[]): WorkChannelHistoryMessage | undefined =>
  own.find(isResult) ?? own.find(hasEnded) ?? own.find(holdsQuestion) ?? own[0];

/**
 * The message that is the answer to a request.
 * `orUnnamed`: the request has ended, so that a result without any number can be its own.
 */
export async function findOwnMessage(
  api: ApiClient,
  { workChannelId, workChannelMessageId: wanted }: RequestIdentity,
  { orUnnamed = false } = {},
): Promise<WorkChannelHistoryMessage | undefined> {
  if (wanted == null) return undefined;
  const messages = await listMessagesDownTo(api, workChannelId, wanted);
  const answers = messages.filter(({ role }) => role === 'assistant');
  const unnamed = orUnnamed ? answers.filter((message) => messageIdOf(message) == null) : [];
  return findAnswer([...answers.filter(isMessage(wanted)), ...unnamed]);
}

export async function deleteMessages(api: ApiClient, messageIds: readonly number[]): Promise<void> {
  await api.delete('/ai-workspace/plugins/history', { messageIds });
  noteDeletedMessages(api, messageIds);
}
