import { ApiError } from '../../core/api/apiError';
import type { AgentContinueRequest } from './agentRequests';
import type { AgentAccepted, UnifiedAgentApi } from './unifiedAgentApi';

/** A line that is cut for a moment must not cost a turn that is half done. */
const PAUSES_MS = [1_000, 3_000];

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
  let isRepeated = mayHaveArrived;
  for (const pause of [...PAUSES_MS, null]) {
    try {
      return await api.continue(request);
    } catch (error) {
      const status = error instanceof ApiError ? error.status : null;
      // It takes each answer once.
      if (status === 409 && isRepeated) return null;
      if (status !== 0 || pause === null) throw error;
      await new Promise((next) => setTimeout(next, pause));
      if (!isWanted()) return null;
      isRepeated = true;
    }
  }
  return null;
}
