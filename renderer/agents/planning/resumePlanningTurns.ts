import { SessionStore } from '../../core/sessionStore';
import type { PlanningServices } from './state/planningChats';

/** Goes on with what the signed-in account has said to the planning agent, wherever the project lacks the answer. */
export async function resumePlanningTurns(services: PlanningServices): Promise<void> {
  const open = await services.planTurnJournal.list(SessionStore.getState().accountId);
  if (open.length === 0) return;
  const { planningChatAt } = await import('./state/planningChats');
  await Promise.all(open.map((place) => planningChatAt(services, place).resume()));
}
