import { type Lines, sameLines } from './sameLines';

/** So many lines of an old text, from there on, have given way to others. */
export interface LineChange {
  at: number;
  count: number;
  nowAt: number;
  lines: Lines;
}

/** The places in which a text differs from an old one. */
export function changedLines(old: Lines, now: Lines, same = sameLines(old, now)): LineChange[] {
  const changes: LineChange[] = [];
  let [next, nowNext] = [0, 0];
  for (const [at, nowAt] of [...same, [old.length, now.length] as const]) {
    if (at > next || nowAt > nowNext) {
      changes.push({ at: next, count: at - next, nowAt: nowNext, lines: now.slice(nowNext, nowAt) });
    }
    [next, nowNext] = [at + 1, nowAt + 1];
  }
  return changes;
}

/**
 * For each line of a text the number of the same line in an old one; undefined for new lines. Between lines that stay, the
 * changed ones count as rewritten in their places.
 */
export function pairLines(old: Lines, now: Lines): (number | undefined)[] {
  const pairs = new Array<number | undefined>(now.length).fill(undefined);
  const same = sameLines(old, now);
  for (const [at, nowAt] of same) pairs[nowAt] = at;
  for (const { at, count, nowAt, lines } of changedLines(old, now, same)) {
    for (let place = 0; place < Math.min(count, lines.length); place += 1) pairs[nowAt + place] = at + place;
  }
  return pairs;
}
