import { SessionStore } from './sessionStore';

/**
 * Where running work lives: one object for each account and place, such as a plugin of a project or an open folder. It is
 * made when somebody first asks for it, and goes on when the screen that asked has gone. Nothing of one account reaches the
 * next; an account that comes back finds its own.
 */
export class AccountPlaces<Place, Work> {
  private readonly works = new Map<string, { accountId: string | null; work: Work }>();

  constructor(
    private readonly keyOf: (place: Place) => string,
    private readonly create: (place: Place, accountId: string | null) => Work,
  ) {}

  at(place: Place): Work {
    const { accountId } = SessionStore.getState();
    const key = JSON.stringify([accountId, this.keyOf(place)]);
    const known = this.works.get(key);
    if (known) return known.work;
    const work = this.create(place, accountId);
    this.works.set(key, { accountId, work });
    return work;
  }

  /** What the signed-in account has running, or had. */
  own(): Work[] {
    const { accountId } = SessionStore.getState();
    return [...this.works.values()].flatMap((known) => (known.accountId === accountId ? [known.work] : []));
  }

  /** For a place that holds much and has nothing left to do. */
  forget(work: Work): void {
    for (const [key, known] of this.works) if (known.work === work) this.works.delete(key);
  }
}
