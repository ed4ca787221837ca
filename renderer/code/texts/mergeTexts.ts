import { isKey, isWhole, type Outline, outlineInside, outlineOf } from './outline';
import { changedLines, type LineChange } from './pairLines';
import type { Lines } from './sameLines';
import { BYTE_ORDER_MARK, joinLines, splitLines } from './textLines';

/**
 * A three-way merge: what two have made of one text, put together. The lines of each function are merged on their own, and so
 * is the order of the functions, in the file and in each type: wherever people have put one, its changes go there, and to no
 * other. null where both have changed the same.
 */
export function mergeTexts(base: string, theirs: string, own: string): string | null {
  const reindent = indentingLike(own, base);
  const read = (text: string) => outlineOf(splitLines(text.replace(BYTE_ORDER_MARK, '')));
  const merged = mergeParts(read(reindent(base)), read(reindent(theirs)), read(own));
  if (!merged) return null;
  const mark = own.startsWith(BYTE_ORDER_MARK) && merged.length > 0 ? BYTE_ORDER_MARK : '';
  return mark + joinLines(merged, theirs.endsWith('\n') || own.endsWith('\n'));
}

function mergeParts(old: Outline, their: Outline, mine: Outline): Lines | null {
  for (const side of [their, mine]) keepKeysOfRenamed(old, side);
  const order = mergeLines(old.order, their.order, mine.order);
  if (!order) return null;
  const parts = new Map<string, Lines>();
  for (const key of [old, their, mine].flatMap((side) => [...side.parts.keys()])) {
    if (parts.has(key)) continue;
    const part = mergePart(old.parts.get(key) ?? [], their.parts.get(key) ?? [], mine.parts.get(key) ?? []);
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
  return merged;
}

function mergePart(...versions: [old: Lines, their: Lines, mine: Lines]): Lines | null {
  const [old, their, mine] = versions.map(outlineInside);
  return old && their && mine ? mergeParts(old, their, mine) : mergeLines(...versions);
}

/** A formatter may have made spaces of all tabs, or tabs of spaces: then what was written before follows. */
function indentingLike(own: string, base: string): (text: string) => string {
  const [now, old] = [own, base].map((text) =>
    text.match(/^(?:\t| {2,})(?=\S)/gm)?.reduce((one, other) => (other.length < one.length ? other : one)),
  );
  if (!now || !old || own.includes(`\n${old}`)) return (text) => text;
  return (text) => text.replace(new RegExp(`^(?:${old})+`, 'gm'), (all) => now.repeat(all.length / old.length));
}

/** The only part that is new in the place of one that is gone is the same one renamed, if hardly a line of it differs. */
function keepKeysOfRenamed(old: Outline, side: Outline): void {
  for (const { at, count, lines } of changedLines(old.order, side.order)) {
    const [key, ...otherKeys] = old.order
      .slice(at, at + count)
      .filter((known) => isKey(known) && !side.parts.has(known));
    const [name, ...otherNames] = lines.filter((known) => isKey(known) && !old.parts.has(known));
    if (key === undefined || name === undefined || otherKeys.length + otherNames.length > 0) continue;
    const [before, now] = [old.parts.get(key)!, side.parts.get(name)!];
    const differing = before.filter((line, place) => line !== now[place]).length;
    if (before.length !== now.length || differing > 1 + before.length / 10) continue;
    side.order[side.order.indexOf(name)] = key;
    side.parts.delete(name);
    side.parts.set(key, now);
  }
}

function mergeLines(old: Lines, their: Lines, mine: Lines): Lines | null {
  const changes = [...changedLines(old, mine), ...changedLines(old, their)].sort(
    (one, other) => one.at - other.at || one.count - other.count,
  );
  const merged: string[] = [];
  let next = 0;
  for (const [place, change] of changes.entries()) {
    const { at, count, lines } = change;
    const before = changes[place - 1];
    if (before?.at === at && before.count === count) {
      if (areSame(before.lines, lines)) continue;
      const head = joinHeads(old.slice(at, next), before.lines, lines);
      if (head) {
        merged[merged.length - 1] = head;
        continue;
      }
    }
    if (before && !haveBothTheirPlace(old, before, change)) return null;
    for (const line of [...old.slice(next, at), ...lines]) merged.push(line);
    next = at + count;
  }
  return [...merged, ...old.slice(next)];
}

/**
 * Whether both changes can be made: they don't touch, or their order is clear where they do. It is clear when one of them only
 * rewrites lines in their places, without a copy of the other's, and when both consist of whole functions.
 */
function haveBothTheirPlace(old: Lines, above: LineChange, below: LineChange): boolean {
  const end = above.at + above.count;
  if (end !== below.at) return end < below.at;
  const both = [above, below];
  const isRewritten = both.some(({ at, count, lines }, place) => {
    const isCopied = (line: string) => both[1 - place]!.lines.includes(line);
    return lines.length === count && !old.slice(at, at + count).some((line) => isKey(line) || isCopied(line));
  });
  return isRewritten || both.every(({ lines }) => lines.every(isWhole));
}

/** Each word in the head of a scene's section is a setting of its own, and an engine adds some when it saves. */
function joinHeads(...heads: readonly Lines[]): string | null {
  const [old, one, other] = heads.map(([head = '', ...others]) =>
    others.length === 0 && /^\[.* /.test(head) ? head.split(/(?= |\]$)/) : null,
  );
  const words = old && one && other && mergeLines(old, one, other);
  return words ? words.join('') : null;
}

const areSame = (one: Lines, other: Lines) =>
  one.length === other.length && one.every((line, at) => line === other[at]);
