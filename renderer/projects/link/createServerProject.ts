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

export interface CreatedProject {
  id: number;
  isOwn: boolean;
}

/**
 * Creates a project on the server. When the answer is lost, the project may be there all the same: it is looked for,
 * since a retry would create a duplicate. Only an answer proves that it `isOwn`: another computer may have made one of
 * the same name.
 */
export async function createServerProject(
  parts: Parts,
  details: { name: string; description?: string },
  session: SessionSnapshot,
): Promise<CreatedProject> {
  try {
    const { id } = await sendApiRequest(parts.api, projectRequests.create(details), CreatedServerProject);
    return { id, isOwn: true };
  } catch (failure) {
    const isRefused = failure instanceof ApiError && failure.status >= 400 && failure.status < 500;
    const created = isRefused ? undefined : await findUnclaimed(parts, details.name).catch(() => undefined);
    // The list may be that of the next account.
    if (!created || !session.isCurrent()) throw failure;
    return { id: created.id, isOwn: false };
  }
}

/** The account's newest project of this name, if it is empty and newer than every project that is linked here. */
async function findUnclaimed({ api, projects }: Parts, name: string): Promise<{ id: number } | undefined> {
  const [tree, known] = await Promise.all([
    sendApiRequest(api, projectRequests.list(), ServerProjectTree),
    projects.list({ includeUnreachable: true }),
  ]);
  const newestKnown = Math.max(0, ...known.map(({ remoteProjectId = 0 }) => remoteProjectId));
  return tree.projects
    .filter((node) => node.name === name && node.workChannels.length + node.projects.length === 0)
    .filter(({ id }) => id > newestKnown)
    .sort((one, other) => other.id - one.id)[0];
}
