import type { AgentEventName, UnifiedAgentEvent } from './agentEvent';
import type { PatchDelta } from './agentPatch';
import { asFields, type Fields, numberOf, textOf } from './fields';
import { parseResponseItem } from './parseResponseItem';

const EVENT_NAMES: readonly AgentEventName[] = ['started', 'delta', 'completed', 'failed', 'replay_reset'];
const OPERATION_TYPES = ['agent', 'summary'] as const;

/** The name and the id of the frame stand in for what its data doesn't say. null for what is no event of an agent. */
export function normalizeAgentEvent(
  payload: unknown,
  frameEventName: string | null,
  frameEventId: string | null,
): UnifiedAgentEvent | null {
  const fields = asFields(payload);
  if (!fields) return null;
  const name = textOf(fields, 'type') ?? frameEventName;
  const eventName = EVENT_NAMES.find((known) => known === name);
  if (!eventName) return null;
  const operationType = textOf(fields, 'operationType', 'operation_type');
  const data = asFields(fields.data) ?? {};
  const patchDelta = eventName === 'delta' && parsePatchDelta(data);
  const responseItem =
    eventName === 'delta' && data.delta_type === 'response_item' ? parseResponseItem(data.item) : null;
  return {
    // A reset may have no id of its own, but says where the stream goes on.
    eventId: textOf(fields, 'eventId', 'event_id') ?? (frameEventId || textOf(fields, 'resume_from_event_id')),
    eventName,
    operationType: OPERATION_TYPES.find((known) => known === operationType) ?? null,
    operationId: textOf(fields, 'operationId', 'operation_id'),
    requestId: textOf(fields, 'requestId', 'request_id'),
    taskId: textOf(fields, 'taskId', 'task_id'),
    sequence: numberOf(fields, 'sequence'),
    status: textOf(fields, 'status'),
    data,
    ...(patchDelta && { patchDelta }),
    ...(responseItem && { responseItem }),
  };
}

function parsePatchDelta(data: Fields): PatchDelta | null {
  if (data.delta_type !== 'patch') return null;
  const patchEvent = textOf(data, 'patch_event', 'patchEvent');
  const changeIndex = numberOf(data, 'change_index', 'changeIndex');
  const unifiedDiffDelta = [data.unified_diff_delta, data.unifiedDiffDelta].find((text) => typeof text === 'string');
  const isPlace = changeIndex !== null && Number.isInteger(changeIndex) && changeIndex >= 0;
  return patchEvent && isPlace && unifiedDiffDelta !== undefined ? { patchEvent, changeIndex, unifiedDiffDelta } : null;
}
