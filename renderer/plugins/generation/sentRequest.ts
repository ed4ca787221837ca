// Every request that costs something is sent once. Its answer can be lost on the way, and what the service has taken is paid
// for: then the service's history tells what has become of it.
import { z } from 'zod';
import type { ApiClient } from '../../core/api/apiClient';
import { ApiError } from '../../core/api/apiError';
import { projectRequests } from '../../core/api/apiRoutes';
import { sendApiRequest } from '../../core/api/requests';
import { type ProjectHistoryItem, ProjectHistoryPage } from '../../projects/model/projectHistory';
import { GenerationUnanswered, mayHaveArrived, type RequestIdentity } from './generationErrors';

/** null: the service has not taken the request. undefined: nobody can say. */
export type Found<Reply> = Reply | null | undefined;

/** After these pauses the history is asked for a request without an answer. */
const SEARCH_PAUSES_MS = [500, 1500, 4000, 8000, 15_000, 30_000];

/** Without a way to `find` it, nobody can say what has become of a request whose answer is lost. */
export async function sendOnce<Reply>(
  send: () => Promise<Reply>,
  find: (() => Promise<Found<Reply>>) | undefined,
): Promise<Reply> {
  try {
    return await send();
  } catch (failure) {
    if (!mayHaveArrived(failure)) throw failure;
    if (!find) throw new GenerationUnanswered(failure);
    // A slow service may still be about to take it.
    const isSlow = failure instanceof ApiError && failure.code === 'TIMEOUT';
    let misses = 0;
    for (const pause of SEARCH_PAUSES_MS) {
      await new Promise((next) => setTimeout(next, pause));
      const found = await find().catch(() => undefined);
      if (found) return found;
      if (found === null) misses += 1;
      // The first time it may have been too early.
      if (misses === 2 && !isSlow) throw failure;
    }
    throw new GenerationUnanswered(failure);
  }
}

/** By this the message is known in the history of a project that a request has become. */
export const SentRequest = z.object({
  category: z.string(),
  /** The newest message of the category before it was sent. */
  after: z.number(),
  /** What the message tells of what was sent. */
  fields: z.record(z.string(), z.string()),
});
export type SentRequest = z.infer<typeof SentRequest>;

export async function newestMessageId(api: ApiClient, remoteProjectId: number, category: string): Promise<number> {
  const request = projectRequests.history(remoteProjectId, { category, limit: 1 });
  const { items } = await sendApiRequest(api, request, ProjectHistoryPage);
  return Number(items[0]?.id ?? 0);
}

const PAGE_SIZE = 100;

/** Messages of other requests are `taken`. When several could be it, or none looks like it, nobody can say. */
export async function findMessage(
  api: ApiClient,
  remoteProjectId: number,
  { category, after, fields }: SentRequest,
  taken: ReadonlySet<number>,
): Promise<Found<RequestIdentity>> {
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
  const untaken = candidates.filter(({ id, role }) => role === 'assistant' && !taken.has(Number(id)));
  const [found, ...others] = untaken.filter(({ content }) =>
    Object.entries(fields).every(([field, sent]) => plain(content[field]) === plain(sent)),
  );
  if (found?.workChannelId == null || others.length > 0) return untaken.length === 0 ? null : undefined;
  return { workChannelId: found.workChannelId, workChannelMessageId: Number(found.id) };
}

/** The service may end lines in its own way. */
const plain = (text: unknown) =>
  String(text ?? '')
    .replaceAll('\r', '')
    .trim();
