import { z } from 'zod';
import type { ApiClient } from '../../core/api/apiClient';
import { type ProjectHistoryQuery, projectRequests } from '../../core/api/apiRoutes';
import { fieldOr, optionalField } from '../../core/api/optionalField';
import { sendApiRequest } from '../../core/api/requests';
import { PositiveInt } from './recordValues';

/** What the server keeps of every message of a project's plugins. */

const ProjectHistoryItem = z.object({
  id: z.union([z.number(), z.string()]),
  categoryCode: z.string(),
  pluginKey: optionalField(z.string()),
  pluginTitle: fieldOr(z.string(), ''),
  /** "assistant" for results. */
  role: optionalField(z.string()),
  workChannelId: optionalField(PositiveInt),
  workChannelName: optionalField(z.string()),
  status: z.string(),
  content: z.record(z.string(), z.unknown()),
  createdAt: z.string(),
});
export type ProjectHistoryItem = z.infer<typeof ProjectHistoryItem>;

export const ProjectHistoryPage = z.object({
  items: fieldOr(z.array(ProjectHistoryItem), []),
  nextCursor: optionalField(z.string()),
  hasNext: fieldOr(z.boolean(), false),
});
export type ProjectHistoryPage = z.infer<typeof ProjectHistoryPage>;

/** What a page has of one category. */
export async function readProjectHistoryPage(
  api: ApiClient,
  remoteProjectId: number,
  query: ProjectHistoryQuery & { category: string },
): Promise<ProjectHistoryPage> {
  const page = await sendApiRequest(api, projectRequests.history(remoteProjectId, query), ProjectHistoryPage);
  // The server may answer other categories as well.
  return { ...page, items: page.items.filter(({ categoryCode }) => categoryCode === query.category) };
}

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
    const page = await readProjectHistoryPage(api, remoteProjectId, { category, cursor, limit: 100 });
    found.push(...page.items);
    cursor = page.hasNext && page.nextCursor ? page.nextCursor : undefined;
  } while (cursor && !seen.has(cursor));
  return found;
}
