import type { ApiClient } from '../../core/api/apiClient';
import { projectRequests } from '../../core/api/apiRoutes';
import { sendApiRequest } from '../../core/api/requests';
import { type ServerProjectNode, ServerProjectTree } from '../model/serverProjects';

interface Answer {
  sessionEpoch: number;
  ids: Promise<Set<number>>;
}

/** Tells which projects the signed-in account has on the server, asking once for each sign-in. */
export class ServerProjectIds {
  private latest: Answer | null = null;

  constructor(private readonly api: ApiClient) {}

  /** An answer that failed, or that lacks the project, isn't relied on again. */
  async includes(remoteProjectId: number, sessionEpoch: number): Promise<boolean> {
    const answer =
      this.latest?.sessionEpoch === sessionEpoch ? this.latest : { sessionEpoch, ids: this.fetchProjectIds() };
    this.latest = answer;
    let isIncluded = false;
    try {
      isIncluded = (await answer.ids).has(remoteProjectId);
    } finally {
      if (!isIncluded && this.latest === answer) this.latest = null;
    }
    return isIncluded;
  }

  private async fetchProjectIds(): Promise<Set<number>> {
    const { projects } = await sendApiRequest(this.api, projectRequests.list(), ServerProjectTree);
    return new Set(projects.flatMap(idsOf));
  }
}

const idsOf = ({ id, projects }: ServerProjectNode): number[] => [id, ...projects.flatMap(idsOf)];
