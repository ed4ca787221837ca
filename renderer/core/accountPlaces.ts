import { SessionStore } from './sessionStore';

/** Drops the least recently used places, for work that can be read again. */
interface Limit<Place> {
  /** Places that belong together, such as those of one project, stay and go together. */
  groupOf(place: Place): string;
  /** So many groups stay. */
  most: number;
  /** These stay as well. */
  isBusy?(place: Place): boolean;
}

/**
 * Where running work lives: one object for each account and place, such as a plugin of a project or an open folder. It is
 * made when somebody first asks for it, and goes on when the screen that asked has gone. Nothing of one account reaches the
 * next; an account that comes back finds its own.
 */
export class AccountPlaces<Place, Work> {
  /** The least recently used first. */
  private readonly works = new Map<string, { accountId: string | null; place: Place; work: Work }>();

  constructor(
    private readonly keyOf: (place: Place) => string,
    private readonly create: (place: Place, accountId: string | null) => Work,
    private readonly limit?: Limit<Place>,
  ) {}

  at(place: Place): Work {
    const { accountId } = SessionStore.getState();
    const key = JSON.stringify([accountId, this.keyOf(place)]);
    const known = this.works.get(key);
    this.works.delete(key);
    const { work } = known ?? { work: this.create(place, accountId) };
    this.works.set(key, { accountId, place, work });
    if (!known) this.forgetOldest();
    return work;
  }

  /** What the signed-in account has running, or had. */
  own(): Work[] {
    const { accountId } = SessionStore.getState();
    return [...this.works.values()].flatMap((known) => (known.accountId === accountId ? [known.work] : []));
  }

  private forgetOldest(): void {
    if (!this.limit) return;
    const { groupOf, most, isBusy } = this.limit;
    const last = new Set<string>();
    for (const [key, { accountId, place }] of [...this.works].reverse()) {
      const group = JSON.stringify([accountId, groupOf(place)]);
      if (last.size < most) last.add(group);
      if (!last.has(group) && !isBusy?.(place)) this.works.delete(key);
    }
  }

  /** For a place that holds much and has nothing left to do. */
  forget(work: Work): void {
    for (const [key, known] of this.works) if (known.work === work) this.works.delete(key);
  }
}
