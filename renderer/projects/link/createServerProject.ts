import type { ApiClient } from '../../core/api/apiClient';
import { ApiError } from '../../core/api/apiError';
import { projectRequests } from '../../core/api/apiRoutes';
import { sendApiRequest } from '../../core/api/requests';
import type { ProjectRepository } from '../model/repositories';
import { CreatedServerProject, ServerProjectTree } from '../model/serverProjects';
import type { SessionSnapshot } from './sessionSnapshot';

interface Parts {
  api: ApiClient;
  /** The guarded ones. */
  projects: Pick<ProjectRepository, 'list'>;
}

/**
 * Creates a project on the server. Without an answer it may be there all the same: it is looked for then, since the next
 * attempt would leave a second one beside it.
 */
export async function createServerProject(
  parts: Parts,
  details: { name: string; description?: string },
  session: SessionSnapshot,
): Promise<{ id: number }> {
  try {
    return await sendApiRequest(parts.api, projectRequests.create(details), CreatedServerProject);
  } catch (failure) {
    const isRefused = failure instanceof ApiError && failure.status >= 400 && failure.status < 500;
    const created = isRefused ? undefined : await findUnclaimed(parts, details.name).catch(() => undefined);
    // The list may be that of the next account.
    if (!created || !session.isCurrent()) throw failure;
    return created;
  }
}

/** The account's newest project of this name that holds nothing yet, and that no project here stands for. */
async function findUnclaimed({ api, projects }: Parts, name: string): Promise<{ id: number } | undefined> {
  const [tree, known] = await Promise.all([
    sendApiRequest(api, projectRequests.list(), ServerProjectTree),
    projects.list({ includeUnreachable: true }),
  ]);
  const claimed = new Set(known.map(({ remoteProjectId }) => remoteProjectId));
  return tree.projects
    .filter((node) => node.name === name && node.workChannels.length + node.projects.length === 0)
    .filter(({ id }) => !claimed.has(id))
    .sort((one, other) => other.id - one.id)[0];
}
