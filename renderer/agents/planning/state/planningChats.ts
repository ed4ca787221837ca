import { AccountPlaces } from '../../../core/accountPlaces';
import { SessionStore } from '../../../core/sessionStore';
import { chatScopeKey } from '../../sessions/chatSession';
import { PlanningChat, type PlanningParts, type PlanningPlace } from './planningChat';

/** The planning conversations that somebody has opened, or in which something goes on. */
export class PlanningChats {
  private readonly places: AccountPlaces<PlanningPlace, PlanningChat>;

  constructor(private readonly parts: PlanningParts) {
    this.places = new AccountPlaces(
      ({ context }) => chatScopeKey(context),
      (place) => new PlanningChat({ ...parts, ...place }),
    );
  }

  at(place: PlanningPlace): PlanningChat {
    const known = this.places.at(place);
    if (known.isCurrent) return known;
    // The account is back, and begins with what the project and the service have of the conversation.
    this.places.forget(known);
    return this.places.at(place);
  }

  /** Goes on with what the signed-in account has said whose answer the project doesn't have yet. */
  async takeUp(): Promise<void> {
    const open = await this.parts.journal.list(SessionStore.getState().accountId);
    await Promise.all(open.map((place) => this.at(place).takeUp()));
  }
}
