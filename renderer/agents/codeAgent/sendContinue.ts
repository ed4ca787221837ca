import { ApiError } from '../../core/api/apiError';
import type { AgentContinueRequest } from './agentRequests';
import type { AgentAccepted, UnifiedAgentApi } from './unifiedAgentApi';

/** The backoff between retries. The last pause is for all further ones. */
const PAUSES_MS = [1_000, 3_000, 10_000];

const UNANSWERED = [0, 502, 503, 504];
const REFUSED = [400, 404, 409, 410, 422];

const hasStatus = (error: unknown, statuses: readonly number[]) =>
  error instanceof ApiError && statuses.includes(error.status);

/**
 * Retries when there is no reply, and when a gateway answers for the service: a lost connection must not cost a turn
 * that is half done.
 */
export async function sendUntilAnswered<T>(send: (attempt: number) => Promise<T>, isWanted: () => boolean): Promise<T> {
  for (let attempt = 0; ; attempt += 1) {
    try {
      return await send(attempt);
    } catch (error) {
      if (!hasStatus(error, UNANSWERED)) throw error;
      await new Promise((next) => setTimeout(next, PAUSES_MS[attempt] ?? PAUSES_MS.at(-1)));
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
      // The agent takes each answer once, and may refuse a duplicate without a reason: only its events tell how the
      // turn goes on.
      if (hasStatus(error, REFUSED) && (mayHaveArrived || attempt > 0)) return null;
      throw error;
    }
  }, isWanted);
}
