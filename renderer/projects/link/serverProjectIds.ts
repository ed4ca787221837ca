import type { ApiClient } from '../../core/api/apiClient';
import { projectRequests } from '../../core/api/apiRoutes';
import { sendApiRequest } from '../../core/api/requests';
import { within } from '../../core/within';
import { type ServerProjectNode, ServerProjectTree } from '../model/serverProjects';

const PATIENCE_MS = 500;

interface Answer {
  sessionEpoch: number;
  ids: Promise<Set<number>>;
  /** Whether somebody has gone on without it. */
  isLate: boolean;
}

/** Tells which projects the signed-in account has on the server, asking once for each sign-in. */
export class ServerProjectIds {
  private latest: Answer | null = null;

  constructor(
    private readonly api: ApiClient,
    /** Called when an answer comes after readers have gone on without it. */
    private readonly onLateAnswer: () => void,
  ) {}

  /**
   * Projects lie on this computer and are read while a silent server is waited for: then nothing is known of them yet. An
   * answer that failed, or that lacks the project, isn't relied on again.
   */
  async includes(remoteProjectId: number, sessionEpoch: number): Promise<boolean> {
    const answer =
      this.latest?.sessionEpoch === sessionEpoch
        ? this.latest
        : { sessionEpoch, ids: fetchServerProjectIds(this.api), isLate: false };
    this.latest = answer;
    let isKnown = false;
    try {
      const ids = await within(PATIENCE_MS, answer.ids);
      isKnown = ids === null || ids.has(remoteProjectId);
      if (ids === null) this.announce(answer);
      return ids !== null && isKnown;
    } finally {
      if (!isKnown && this.latest === answer) this.latest = null;
    }
  }

  private announce(answer: Answer): void {
    if (answer.isLate) return;
    answer.isLate = true;
    // The next reader hears of a failure, and asks again.
    answer.ids.then(this.onLateAnswer, () => {});
  }
}

/** As the server knows them now. */
export async function fetchServerProjectIds(api: ApiClient): Promise<Set<number>> {
  const { projects } = await sendApiRequest(api, projectRequests.list(), ServerProjectTree);
  return new Set(projects.flatMap(idsOf));
}

const idsOf = ({ id, projects }: ServerProjectNode): number[] => [id, ...projects.flatMap(idsOf)];
