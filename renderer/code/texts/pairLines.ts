/** A line of the old text and one of the new. */
type Pair = readonly [old: number, now: number];

/**
 * A line diff: for each line of the new text the number of the same line in the old one; undefined for new lines.
 * Between lines that stay, the changed ones count as rewritten in their places.
 */
export function pairLines(old: readonly string[], now: readonly string[]): (number | undefined)[] {
  const pairs = new Array<number | undefined>(now.length).fill(undefined);
  const pair = (oldFrom: number, oldTo: number, nowFrom: number, nowTo: number) => {
    let [from, to, start, end] = [oldFrom, oldTo, nowFrom, nowTo];
    while (from < to && start < end && old[from] === now[start]) {
      pairs[start] = from;
      from += 1;
      start += 1;
    }
    while (from < to && start < end && old[to - 1] === now[end - 1]) {
      to -= 1;
      end -= 1;
      pairs[end] = to;
    }
    const same = longestRising(onlyOnesOf(old, from, to, now, start, end));
    for (const [oldAt, nowAt] of same) {
      pair(from, oldAt, start, nowAt);
      pairs[nowAt] = oldAt;
      from = oldAt + 1;
      start = nowAt + 1;
    }
    if (same.length > 0) pair(from, to, start, end);
    else for (let at = 0; at < Math.min(to - from, end - start); at += 1) pairs[start + at] = from + at;
  };
  pair(0, old.length, 0, now.length);
  return pairs;
}

/** Lines that are unique in both parts, in the order of the new one: an empty line or a bracket could be any other. */
function onlyOnesOf(
  old: readonly string[],
  from: number,
  to: number,
  now: readonly string[],
  start: number,
  end: number,
): Pair[] {
  const places = (lines: readonly string[], first: number, last: number) => {
    const found = new Map<string, number | null>();
    for (let at = first; at < last; at += 1) {
      const line = lines[at] ?? '';
      found.set(line, found.has(line) ? null : at);
    }
    return found;
  };
  const before = places(old, from, to);
  return [...places(now, start, end)].flatMap(([line, nowAt]): Pair[] => {
    const oldAt = before.get(line);
    return nowAt === null || oldAt === null || oldAt === undefined ? [] : [[oldAt, nowAt]];
  });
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
