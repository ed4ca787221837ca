import type { PatchDelta } from './agentPatch';
import type { AgentResponseItem } from './responseItems';

export type AgentEventName = 'started' | 'delta' | 'completed' | 'failed' | 'replay_reset';

/** One message of the stream that tells everything that the code agent does for the signed-in user. */
export interface UnifiedAgentEvent {
  eventId: string | null;
  eventName: AgentEventName;
  operationType: 'agent' | 'summary' | null;
  operationId: string | null;
  requestId: string | null;
  taskId: string | null;
  /** Counted over a whole task. */
  sequence: number | null;
  status: string | null;
  data: Record<string, unknown>;
  patchDelta?: PatchDelta;
  responseItem?: AgentResponseItem;
  /** Of a reset: the stream was begun somewhere before all that is wanted. Nothing is lost that anybody has heard of. */
  isStartUnknown?: boolean;
}
