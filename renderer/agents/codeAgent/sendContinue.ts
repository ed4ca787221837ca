import { Backoff } from '../../../shared/backoff';
import { ApiError } from '../../core/api/apiError';
import { outcomeOfRequest, type RequestOutcome } from '../../core/api/requestOutcome';
import type { AgentContinueRequest } from './agentRequests';
import type { AgentAccepted, UnifiedAgentApi } from './unifiedAgentApi';

const LONGEST_PAUSE_MS = 10_000;
/** The agent takes each answer once, so that it may be sent again also when an earlier one may have arrived. */
const WORTH_ANOTHER_TRY: readonly RequestOutcome[] = ['unsent', 'busy', 'unknown'];
/** How the agent refuses a duplicate. */
const REFUSED = [400, 404, 409, 410, 422];

/** Retries until the service itself has answered: a lost connection must not cost a turn that is half done. */
export async function sendUntilAnswered<T>(send: (attempt: number) => Promise<T>, isWanted: () => boolean): Promise<T> {
  const backoff = new Backoff({ longestMs: LONGEST_PAUSE_MS });
  for (let attempt = 0; ; attempt += 1) {
    try {
      return await send(attempt);
    } catch (error) {
      // Any other error comes from this computer, and comes again.
      const isPassing = error instanceof ApiError && WORTH_ANOTHER_TRY.includes(outcomeOfRequest(error));
      if (!isPassing) throw error;
      await backoff.wait();
      if (!isWanted()) throw error;
    }
  }
}

interface Sending {
  /** The agent may have got the same answer already. */
  mayHaveArrived: boolean;
  isWanted(): boolean;
}

/** null when the agent already has the answer. */
export function sendContinue(
  api: Pick<UnifiedAgentApi, 'continue'>,
  request: AgentContinueRequest,
  { mayHaveArrived, isWanted }: Sending,
): Promise<AgentAccepted | null> {
  return sendUntilAnswered(async (attempt) => {
    try {
      return await api.continue(request);
    } catch (error) {
      // It may give no reason: only its events tell how the turn goes on.
      const isRefused = error instanceof ApiError && REFUSED.includes(error.status);
      if (isRefused && (mayHaveArrived || attempt > 0)) return null;
      throw error;
    }
  }, isWanted);
}
