import { ApiError } from '../../core/api/apiError';
import type { ProjectSync } from '../model/projectServices';

/**
 * Sends what begins something in a project on the server, which is created there where it isn't yet. A project can have
 * been deleted there from elsewhere: then nothing was taken, and it is sent once more for a new one.
 *
 * `send` gets the project's id on the server, null when it couldn't be created. It reads the ids of work channels itself,
 * each time anew, and sends one request: whatever follows an accepted one stays outside.
 */
export async function sendForProject<T>(
  projectSync: Pick<ProjectSync, 'ensureProjectLinked' | 'linkAnew'> | undefined,
  projectId: string,
  send: (remoteProjectId: number | null) => Promise<T>,
): Promise<T> {
  const remoteProjectId = (await projectSync?.ensureProjectLinked(projectId)) ?? null;
  try {
    return await send(remoteProjectId);
  } catch (failure) {
    const isUnknownThere = failure instanceof ApiError && failure.status === 404;
    if (!projectSync || remoteProjectId === null || !isUnknownThere) throw failure;
    const newId = await projectSync.linkAnew(projectId, remoteProjectId);
    if (newId === null) throw failure;
    return send(newId);
  }
}
