import { type Lines, sameLines } from '../texts/sameLines';
import { BYTE_ORDER_MARK, joinLines, splitLines } from './textLines';

/**
 * A three-way merge: what two have made of one text, put together. null where both have changed the same lines, or have added
 * something of one name, and nobody can say which of them stays.
 */
export function mergeTexts(base: string, theirs: string, own: string): string | null {
  const linesOf = (text: string) => splitLines(text.replace(BYTE_ORDER_MARK, ''));
  const reindent = indentingLike(own, base);
  const [old, their, mine] = [linesOf(reindent(base)), linesOf(reindent(theirs)), linesOf(own)];
  const theirPlaces = new Map(sameLines(old, their));
  const merged: string[] = [];
  let [next, theirNext, myNext] = [0, 0, 0];
  for (const [at, myAt] of [...sameLines(old, mine), [old.length, mine.length] as const]) {
    const theirAt = at === old.length ? their.length : theirPlaces.get(at);
    if (theirAt === undefined) continue;
    // All have this line: what stands between it and the last one of that kind is decided on as a whole.
    const part = joinChanges(old.slice(next, at), their.slice(theirNext, theirAt), mine.slice(myNext, myAt));
    if (!part) return null;
    for (const line of part) merged.push(line);
    if (at < old.length) merged.push(old[at]!);
    [next, theirNext, myNext] = [at + 1, theirAt + 1, myAt + 1];
  }
  if (hasTwins(merged, their, mine)) return null;
  const mark = own.startsWith(BYTE_ORDER_MARK) && merged.length > 0 ? BYTE_ORDER_MARK : '';
  return mark + joinLines(merged, theirs.endsWith('\n') || own.endsWith('\n'));
}

/** A formatter may have made spaces of all tabs, or tabs of spaces: then what was written before follows. */
function indentingLike(own: string, base: string): (text: string) => string {
  const [now, old] = [own, base].map((text) =>
    text.match(/^(?:\t| {2,})(?=\S)/gm)?.reduce((one, other) => (other.length < one.length ? other : one)),
  );
  if (!now || !old || own.includes(`\n${old}`)) return (text) => text;
  return (text) => text.replace(new RegExp(`^(?:${old})+`, 'gm'), (all) => now.repeat(all.length / old.length));
}

function joinChanges(old: Lines, their: Lines, mine: Lines): Lines | null {
  if (areSame(mine, old)) return their;
  if (areSame(their, old) || areSame(their, mine)) return mine;
  return aroundChange(old, mine, their) ?? aroundChange(old, their, mine);
}

/**
 * Where one has changed the old lines, and the other has only written above and below them, both have their place. That is
 * clear for a single line, and for what begins anew, as a function does: anything else may belong to what has changed.
 */
function aroundChange(old: Lines, changed: Lines, longer: Lines): Lines | null {
  const isAt = (place: number) => old.every((line, at) => line === longer[place + at]);
  const possible = old.length > 0 ? longer.length - old.length + 1 : 1;
  const [place, ...others] = Array.from({ length: possible }, (_, at) => at).filter(isAt);
  if (place === undefined || others.length > 0) return null;
  const [above, below] = [longer.slice(0, place), longer.slice(place + old.length)];
  const between = [...old, ...changed];
  const isClear =
    (old.length === 1 && changed.length === 1) || (beginsAnew(above, between) && beginsAnew(between, below));
  return isClear ? [...above, ...changed, ...below] : null;
}

/** What may stand once in a file: a function or a variable of a script, a node or a resource of a scene. */
const NAMED =
  /^(?:@.* )?(?:static )?(?:func|function|def|var|const|signal|enum|class) +(\w+)|^\[(?:node name="(.*?)"(?:.*? parent="(.*?)")?|(\w+) .*? id="?([^"\]]*))/;

/** Whether lines are no part of those above them: they stand further out, behind a blank line, or name the next thing. */
function beginsAnew(above: Lines, lines: Lines): boolean {
  const [last, next] = [above.at(-1), lines[0]];
  if (last === undefined || next === undefined || (NAMED.test(last) && NAMED.test(next))) return true;
  const depthOf = (line: string) => (isBlank(line) ? Number.POSITIVE_INFINITY : line.search(/\S/));
  const depth = depthOf(lines.find((line) => !isBlank(line)) ?? '');
  const least = above.map(depthOf).reduce((one, other) => Math.min(one, other));
  return depth < least || (depth === least && (isBlank(last) || isBlank(next)));
}

/** Whether something stands more often in the merged text than either of the two has it. */
function hasTwins(merged: Lines, ...sides: readonly Lines[]): boolean {
  const countNames = (lines: Lines) => {
    const counts = new Map<string, number>();
    for (const line of lines) {
      const name = NAMED.exec(line)?.slice(1).join('\n');
      if (name !== undefined) counts.set(name, (counts.get(name) ?? 0) + 1);
    }
    return counts;
  };
  const known = sides.map(countNames);
  return [...countNames(merged)].some(
    ([name, count]) => count > 1 && known.every((side) => count > (side.get(name) ?? 0)),
  );
}

const areSame = (one: Lines, other: Lines) =>
  one.length === other.length && one.every((line, at) => line === other[at]);
const isBlank = (line: string) => line.trim() === '';
