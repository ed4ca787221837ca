import { ApiError } from '../../core/api/apiError';
import type { AgentContinueRequest } from './agentRequests';
import type { AgentAccepted, UnifiedAgentApi } from './unifiedAgentApi';

/** A line that is cut must not cost a turn that is half done. The last pause is for all further attempts. */
const PAUSES_MS = [1_000, 3_000, 10_000];

const UNANSWERED = [0, 502, 503, 504];
const REFUSED = [400, 404, 409, 410, 422];

interface Sending {
  /** The agent may have got the same answer already. */
  mayHaveArrived: boolean;
  isWanted(): boolean;
}

/** null when the agent already has the answer, or nobody wants it any more. */
export async function sendContinue(
  api: Pick<UnifiedAgentApi, 'continue'>,
  request: AgentContinueRequest,
  { mayHaveArrived, isWanted }: Sending,
): Promise<AgentAccepted | null> {
  for (let attempt = 0; isWanted(); attempt += 1) {
    try {
      return await api.continue(request);
    } catch (error) {
      const status = error instanceof ApiError ? error.status : null;
      // Without a reply, and when a gateway speaks for the service, the same answer can go out again.
      if (status === null || !UNANSWERED.includes(status)) {
        // It takes each answer once, and needn't say why it refuses another: only its events tell how the turn goes on.
        if (status !== null && REFUSED.includes(status) && (mayHaveArrived || attempt > 0)) return null;
        throw error;
      }
    }
    await new Promise((next) => setTimeout(next, PAUSES_MS[attempt] ?? PAUSES_MS.at(-1)));
  }
  return null;
}
