import type { Project } from './project';

/** An operation needs the server's side of a project that the signed-in account may not use. */
export class ProjectRemoteAccessError extends Error {
  override readonly name = 'ProjectRemoteAccessError';

  constructor() {
    super(
      "This project's server connection is unavailable for the current account. Sign in to the linked account or disconnect and import the project again.",
    );
  }
}

export function assertProjectRemoteAccess(project: Project | null | undefined): void {
  if (project?.remoteConnectionAccess) throw new ProjectRemoteAccessError();
}
