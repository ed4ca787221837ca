import type { CurationMessage } from '../sessions/chatMessage';
import type { PlanningState } from './planningAgent';

/**
 * What an answer to these questions has to name. It stands in the message, so that they can be answered after the screen
 * or the application was closed.
 */
export function pendingCurationOf({ workChannelMessageId, park }: CurationMessage): PlanningState['pendingCuration'] {
  const { interactionId } = park;
  return interactionId && workChannelMessageId !== undefined ? { interactionId, workChannelMessageId } : undefined;
}
