import type { ApiClient } from '../../core/api/apiClient';
import type { ProjectRepository, WorkChannelRepository } from '../model/repositories';
import { GuardedProjects } from './guardedProjects';
import { GuardedWorkChannels } from './guardedWorkChannels';
import { ServerProjectIds } from './serverProjectIds';
import type { ReadSession } from './sessionSnapshot';

interface Parts {
  projects: ProjectRepository;
  workChannels: WorkChannelRepository;
  api: ApiClient;
  session: ReadSession;
}

/**
 * Project folders outlive sign-ins: one that an account has linked to the server may be open while another is signed
 * in, or nobody. These repositories hide such links, refuse to change them and lose none.
 */
export function createRemoteAccessGuard({ projects, workChannels, api, session }: Parts) {
  const guardedProjects = new GuardedProjects(projects, workChannels, new ServerProjectIds(api), session);
  return { projects: guardedProjects, workChannels: new GuardedWorkChannels(workChannels, guardedProjects) };
}
