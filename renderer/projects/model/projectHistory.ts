import { z } from 'zod';
import type { ApiClient } from '../../core/api/apiClient';
import { projectRequests } from '../../core/api/apiRoutes';
import { sendApiRequest } from '../../core/api/requests';
import { PositiveInt } from './recordValues';

/** What the server keeps of every message of a project's plugins. */

const ProjectHistoryItem = z.object({
  id: z.union([z.number(), z.string()]),
  categoryCode: z.string(),
  pluginKey: z.string().nullish(),
  pluginTitle: z.string().default(''),
  /** "assistant" for results. */
  role: z.string().nullish(),
  workChannelId: PositiveInt.nullish(),
  workChannelName: z.string().nullish(),
  status: z.string(),
  content: z.record(z.string(), z.unknown()),
  createdAt: z.string(),
});
export type ProjectHistoryItem = z.infer<typeof ProjectHistoryItem>;

export const ProjectHistoryPage = z.object({
  items: z.array(ProjectHistoryItem).default([]),
  nextCursor: z.string().nullish(),
  hasNext: z.boolean().default(false),
});
export type ProjectHistoryPage = z.infer<typeof ProjectHistoryPage>;

/** Everything of one category, newest first. */
export async function listAllProjectHistory(
  api: ApiClient,
  remoteProjectId: number,
  category: string,
): Promise<ProjectHistoryItem[]> {
  const found: ProjectHistoryItem[] = [];
  const seen = new Set<string>();
  let cursor: string | undefined;
  do {
    if (cursor) seen.add(cursor);
    const request = projectRequests.history(remoteProjectId, { category, cursor, limit: 100 });
    const { items, nextCursor, hasNext } = await sendApiRequest(api, request, ProjectHistoryPage);
    // The server may answer other categories as well.
    found.push(...items.filter(({ categoryCode }) => categoryCode === category));
    cursor = hasNext && nextCursor ? nextCursor : undefined;
  } while (cursor && !seen.has(cursor));
  return found;
}
