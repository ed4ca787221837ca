import { AccountPlaces } from '../../../core/accountPlaces';
import type { AppServices } from '../../../core/services';
import { loadTexts } from '../../../text';
import { chatScopeKey } from '../../sessions/chatSession';
import { PlanningChat, type PlanningPlace } from './planningChat';

// A turn can end, and fail, where no screen has loaded them.
await loadTexts('agents');

export type PlanningServices = Pick<
  AppServices,
  'planningAgent' | 'planTurnJournal' | 'chatSessions' | 'projects' | 'scopedFs'
>;

const chats = new AccountPlaces<PlanningPlace & { services: PlanningServices }, PlanningChat>(
  ({ context }) => chatScopeKey(context),
  ({ services, context, channelName }) => {
    const { planningAgent: agent, planTurnJournal: journal, chatSessions, projects, scopedFs } = services;
    return new PlanningChat({ agent, journal, chatSessions, projects, scopedFs, context, channelName });
  },
);

/** The conversation as it goes on, also while nobody looks. */
export function planningChatAt(services: PlanningServices, place: PlanningPlace): PlanningChat {
  const known = chats.at({ services, ...place });
  if (known.isCurrent) return known;
  // The account is back, and begins with what the project and the service have of the conversation.
  chats.forget(known);
  return chats.at({ services, ...place });
}
