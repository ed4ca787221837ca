// Every request that costs something is sent once. Its answer can be lost on the way, and what the service has taken is paid
// for: then the service's history tells what has become of it.
import { z } from 'zod';
import type { ApiClient } from '../../core/api/apiClient';
import { projectRequests } from '../../core/api/apiRoutes';
import { mayHaveArrived, outcomeOfRequest } from '../../core/api/requestOutcome';
import { sendApiRequest } from '../../core/api/requests';
import { lookAgain } from '../../core/lookAgain';
import { pluginTypeForServerKey } from '../../core/plugins/pluginServerKeys';
import { type ProjectHistoryItem, ProjectHistoryPage } from '../../projects/model/projectHistory';
import { GenerationUnanswered, type RequestIdentity } from './generationErrors';

/** The pauses before each poll of the history. After a minute people can go on, and `JobRecovery` goes on looking. */
const SEARCH_PAUSES_MS = [500, 1500, 4000, 8000, 15_000, 30_000];
/** When the service says that it has failed, people needn't wait for more than its lists may trail. */
const SHORT_SEARCH_PAUSES_MS = [500, 1500];

export interface SentSearch<Reply> {
  /**
   * null while nothing is to be seen of it, undefined when it can't be told from others. Neither means that it wasn't taken:
   * some services list no running work.
   */
  find(): Promise<Reply | null | undefined>;
  /** Subscribes to events that trigger an early poll. */
  onNews(look: () => void): () => void;
}

/** Without a way to search for it, nobody can say what has become of a request whose answer is lost. */
export async function sendOnce<Reply>(
  send: () => Promise<Reply>,
  search: SentSearch<Reply> | undefined,
): Promise<Reply> {
  try {
    return await send();
  } catch (failure) {
    const isInDoubt = mayHaveArrived(failure);
    // The work may have begun before the service broke off.
    if (!isInDoubt && outcomeOfRequest(failure) !== 'failed') throw failure;
    const found = search && (await findSent(search, isInDoubt ? SEARCH_PAUSES_MS : SHORT_SEARCH_PAUSES_MS));
    if (found) return found;
    throw isInDoubt ? new GenerationUnanswered(failure) : failure;
  }
}

/** null when a minute has brought nothing. */
export const findSent = <Reply>(
  { find, onNews }: SentSearch<Reply>,
  pausesMs: readonly number[] = SEARCH_PAUSES_MS,
): Promise<Reply | null> => lookAgain(find, { pausesMs, onNews });

/** By this the message is known in the history of a project that a request has become. */
export const SentRequest = z.object({
  category: z.string(),
  /** The newest message of the category before it was sent. */
  after: z.number(),
  /** What the message tells of what was sent. */
  fields: z.record(z.string(), z.string()),
});
export type SentRequest = z.infer<typeof SentRequest>;

/** People wait for it. */
const LONGEST_LOOK_MS = 10_000;

export async function newestMessageId(api: ApiClient, remoteProjectId: number, category: string): Promise<number> {
  const request = projectRequests.history(remoteProjectId, { category, limit: 1 });
  const { items } = await sendApiRequest(api, request, ProjectHistoryPage, { timeoutMs: LONGEST_LOOK_MS });
  return Number(items[0]?.id ?? 0);
}

const PAGE_SIZE = 100;

export interface SentMessage extends RequestIdentity {
  workChannelMessageId: number;
}

/**
 * The messages that the plugin's request may have become, the oldest first. Those of other requests are `taken`. What was
 * asked on the way may stand beside the result, under the same number.
 */
export async function findMessages(
  api: ApiClient,
  remoteProjectId: number,
  pluginType: string | undefined,
  { category, after, fields }: SentRequest,
  taken: ReadonlySet<number>,
): Promise<SentMessage[]> {
  const isNewer = ({ id }: ProjectHistoryItem) => Number(id) > after;
  const candidates: ProjectHistoryItem[] = [];
  let cursor: string | undefined;
  do {
    const request = projectRequests.history(remoteProjectId, { category, cursor, limit: PAGE_SIZE });
    const { items, hasNext, nextCursor } = await sendApiRequest(api, request, ProjectHistoryPage);
    candidates.push(...items.filter(isNewer));
    const isMore = hasNext && items.length > 0 && items.every(isNewer) && nextCursor !== cursor;
    cursor = (isMore && nextCursor) || undefined;
  } while (cursor);
  const isLikeIt = ({ id, role, content, pluginKey }: ProjectHistoryItem) =>
    role === 'assistant' &&
    (pluginTypeForServerKey(pluginKey ?? '') ?? pluginType) === pluginType &&
    !taken.has(Number(id)) &&
    Object.entries(fields).every(([field, sent]) => plain(content[field]) === plain(sent));
  return candidates
    .filter(isLikeIt)
    .flatMap(({ id, workChannelId }) => (workChannelId ? { workChannelId, workChannelMessageId: Number(id) } : []))
    .sort((a, b) => a.workChannelMessageId - b.workChannelMessageId)
    .filter(({ workChannelMessageId }, at, all) => workChannelMessageId !== all[at - 1]?.workChannelMessageId);
}

/** The service may end lines in its own way. */
const plain = (text: unknown) =>
  String(text ?? '')
    .replaceAll('\r', '')
    .trim();
