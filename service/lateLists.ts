// Lists may be read from copies that trail the events. Until then they lack what has just ended.
import type { Manner } from './manner';

const listedFrom = new WeakMap<object, number>();

/** Has the lists tell of it as late as the manner has it. */
export function listLater<Item extends object>(item: Item, { listsTrailMs }: Manner): Item {
  if (listsTrailMs > 0) listedFrom.set(item, Date.now() + listsTrailMs);
  return item;
}

export const isListed = (item: object): boolean => (listedFrom.get(item) ?? 0) <= Date.now();
