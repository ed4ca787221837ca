export type Lines = readonly string[];
/** The place of a line in the old text and in the new one. */
type Pair = readonly [old: number, now: number];
/** Some lines of a text. */
interface Part {
  lines: Lines;
  from: number;
  to: number;
}

/** A line diff: the lines that two texts have in common, in their order. */
export function sameLines(old: Lines, now: Lines): Pair[] {
  const same: Pair[] = [];
  const find = (from: number, to: number, start: number, end: number) => {
    if (from === to || start === end) return;
    const parts = [
      { lines: old, from, to },
      { lines: now, from: start, to: end },
    ] as const;
    const only = longestRising(onlyOnes(...parts));
    const sure = only.length > 0 ? only : sameAtEnds(...parts);
    if (sure.length === 0) return;
    let [next, nowNext] = [from, start];
    for (const [oldAt, nowAt] of sure) {
      find(next, oldAt, nowNext, nowAt);
      same.push([oldAt, nowAt]);
      [next, nowNext] = [oldAt + 1, nowAt + 1];
    }
    find(next, to, nowNext, end);
  };
  find(0, old.length, 0, now.length);
  return same;
}

/** Lines that are unique in both parts, in the order of the new one: an empty line or a bracket could be any other. */
function onlyOnes(old: Part, now: Part): Pair[] {
  const placesIn = ({ lines, from, to }: Part) => {
    const places = new Map<string, number | null>();
    for (let at = from; at < to; at += 1) places.set(lines[at]!, places.has(lines[at]!) ? null : at);
    return places;
  };
  const before = placesIn(old);
  return [...placesIn(now)].flatMap(([line, nowAt]): Pair[] => {
    const oldAt = before.get(line) ?? null;
    return nowAt === null || oldAt === null ? [] : [[oldAt, nowAt]];
  });
}

/** What both parts begin and end with. */
function sameAtEnds(old: Part, now: Part): Pair[] {
  const isSame = (oldAt: number, nowAt: number) => old.lines[oldAt] === now.lines[nowAt];
  const shorter = Math.min(old.to - old.from, now.to - now.from);
  let above = 0;
  while (above < shorter && isSame(old.from + above, now.from + above)) above += 1;
  let below = 0;
  while (below < shorter - above && isSame(old.to - 1 - below, now.to - 1 - below)) below += 1;
  return [
    ...Array.from({ length: above }, (_, at): Pair => [old.from + at, now.from + at]),
    ...Array.from({ length: below }, (_, at): Pair => [old.to - below + at, now.to - below + at]),
  ];
}

/** The longest increasing subsequence: as many pairs as keep their order in both texts. */
function longestRising(pairs: readonly Pair[]): Pair[] {
  interface Link {
    pair: Pair;
    before: Link | undefined;
  }
  /** For each length, the row of that length whose last line comes first in the old text. */
  const rows: Link[] = [];
  for (const pair of pairs) {
    let [low, high] = [0, rows.length];
    while (low < high) {
      const middle = (low + high) >> 1;
      if ((rows[middle]?.pair[0] ?? 0) < pair[0]) low = middle + 1;
      else high = middle;
    }
    rows[low] = { pair, before: rows[low - 1] };
  }
  const longest: Pair[] = [];
  for (let link = rows.at(-1); link; link = link.before) longest.push(link.pair);
  return longest.reverse();
}
