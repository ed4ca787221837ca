import type { ApiClient } from '../../core/api/apiClient';
import { GuardedProjects } from '../../projects/link/guardedProjects';
import { GuardedWorkChannels } from '../../projects/link/guardedWorkChannels';
import { ServerProjectIds } from '../../projects/link/serverProjectIds';
import type { ReadSession } from '../../projects/link/sessionSnapshot';
import type { ProjectRepository, WorkChannelRepository } from '../../projects/model/repositories';

interface Parts {
  projects: ProjectRepository;
  workChannels: WorkChannelRepository;
  api: ApiClient;
  session: ReadSession;
  onProjectsChanged: () => void;
}

/**
 * Project folders outlive sign-ins: one that an account has linked to the server may be open while another is signed
 * in, or nobody. These repositories hide such links, refuse to change them and lose none.
 */
export function createRemoteAccessGuard({ projects, workChannels, api, session, onProjectsChanged }: Parts) {
  const guardedProjects = new GuardedProjects(
    projects,
    workChannels,
    new ServerProjectIds(api, onProjectsChanged),
    session,
  );
  return { projects: guardedProjects, workChannels: new GuardedWorkChannels(workChannels, guardedProjects) };
}
