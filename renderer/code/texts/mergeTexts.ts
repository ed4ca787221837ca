import { isBlank, isKey, type Outline, outlineOf } from './outline';
import { type Lines, sameLines } from './sameLines';
import { BYTE_ORDER_MARK, joinLines, splitLines } from './textLines';

/**
 * A three-way merge: what two have made of one text, put together. The lines of each function are merged on their own, and so
 * is the order of the functions: wherever people have put one, its changes go there, and to no other. null where both have
 * changed the same.
 */
export function mergeTexts(base: string, theirs: string, own: string): string | null {
  const reindent = indentingLike(own, base);
  const read = (text: string) => outlineOf(splitLines(text.replace(BYTE_ORDER_MARK, '')));
  const [old, their, mine] = [read(reindent(base)), read(reindent(theirs)), read(own)];
  for (const side of [their, mine]) keepKeyOfRenamed(old, side);

  const order = mergeLines(old.order, their.order, mine.order);
  if (!order) return null;
  const parts = new Map<string, Lines>();
  for (const key of [old, their, mine].flatMap((side) => [...side.parts.keys()])) {
    if (parts.has(key)) continue;
    const part = mergeLines(old.parts.get(key) ?? [], their.parts.get(key) ?? [], mine.parts.get(key) ?? []);
    if (!part) return null;
    parts.set(key, part);
  }
  const merged: string[] = [];
  for (const line of order) {
    const lines = isKey(line) ? parts.get(line) : [line];
    // One has moved what the other has deleted, or moved, too.
    if (!lines?.length) return null;
    parts.delete(line);
    for (const each of lines) merged.push(each);
  }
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

/** The only part that is gone has another name, if the only new one differs from it in no more than a line. */
function keepKeyOfRenamed(old: Outline, side: Outline): void {
  const [key, ...otherKeys] = [...old.parts.keys()].filter((known) => !side.parts.has(known));
  const [name, ...otherNames] = [...side.parts.keys()].filter((known) => !old.parts.has(known));
  if (key === undefined || name === undefined || otherKeys.length + otherNames.length > 0) return;
  const [before, now] = [old.parts.get(key)!, side.parts.get(name)!];
  if (before.length !== now.length || before.filter((line, at) => line !== now[at]).length > 1) return;
  side.order[side.order.indexOf(name)] = key;
  side.parts.delete(name);
  side.parts.set(key, now);
}

function mergeLines(old: Lines, their: Lines, mine: Lines): Lines | null {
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
  return merged;
}

function joinChanges(old: Lines, their: Lines, mine: Lines): Lines | null {
  if (areSame(mine, old)) return their;
  if (areSame(their, old) || areSame(their, mine)) return mine;
  return aroundChange(old, mine, their) ?? aroundChange(old, their, mine) ?? joinHeads(old, their, mine);
}

/** Each word in the head of a scene's section is a setting of its own, and an engine adds some when it saves. */
function joinHeads(old: Lines, their: Lines, mine: Lines): Lines | null {
  const wordsOf = ([head = '', ...others]: Lines) =>
    others.length === 0 && /^\[.* /.test(head) ? head.split(/(?= |\]$)/) : null;
  const [before, theirs, own] = [wordsOf(old), wordsOf(their), wordsOf(mine)];
  const words = before && theirs && own && mergeLines(before, theirs, own);
  return words && [words.join('')];
}

/**
 * Where one has changed the old lines, and the other has only written above and below them, both have their place. That is
 * clear for a single line, and for whole functions: other lines may belong to what has changed.
 */
function aroundChange(old: Lines, changed: Lines, longer: Lines): Lines | null {
  const isClear =
    (old.length === 1 && changed.length === 1) || [...changed, ...longer].every((line) => isKey(line) || isBlank(line));
  if (!isClear) return null;
  const isAt = (place: number) => old.every((line, at) => line === longer[place + at]);
  const [place, ...others] = old.length > 0 ? longer.flatMap((_, at) => (isAt(at) ? at : [])) : [0];
  if (place === undefined || others.length > 0) return null;
  return [...longer.slice(0, place), ...changed, ...longer.slice(place + old.length)];
}

const areSame = (one: Lines, other: Lines) =>
  one.length === other.length && one.every((line, at) => line === other[at]);
