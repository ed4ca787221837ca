import { BYTE_ORDER_MARK, joinLines, splitLines } from '../texts/textLines';
import type { ParsedFilePatch, PatchHunk } from './parseUnifiedDiff';
import { UnifiedPatchError } from './unifiedPatchError';

/** Changes a text as its diff says, or fails: a place that isn't clear is never guessed. `path` is for the message. */
export function applyFilePatch(path: string, { hunks, trailingNewline }: ParsedFilePatch, text: string): string {
  const mark = text.startsWith(BYTE_ORDER_MARK) ? BYTE_ORDER_MARK : '';
  const lines = splitLines(text.slice(mark.length));
  const patched: string[] = [];
  const copy = (from: number, to: number) => {
    for (let index = from; index < to; index += 1) patched.push(lines[index] as string);
  };

  let cursor = 0;
  for (const hunk of hunks) {
    // The diff may have the byte order mark as a part of the first line.
    const body = mark ? hunk.lines.map((line) => line.replace(/^(.)\uFEFF/, '$1')) : hunk.lines;
    const oldSide = body.filter((line) => !line.startsWith('+')).map((line) => line.slice(1));
    const newSide = body.filter((line) => !line.startsWith('-')).map((line) => line.slice(1));
    const start = locateHunk(lines, hunk, oldSide, cursor, path);
    if (oldSide.length !== hunk.oldCount || newSide.length !== hunk.newCount) {
      throw new UnifiedPatchError(`Hunk line counts do not match ${path}.`);
    }
    copy(cursor, start);
    for (const line of newSide) patched.push(line);
    cursor = start + oldSide.length;
  }
  copy(cursor, lines.length);
  return patched.length > 0 ? mark + joinLines(patched, trailingNewline) : '';
}

/** The index of the first line that the hunk is about. Hunks come in the order of the file, and never overlap. */
function locateHunk(
  lines: readonly string[],
  { oldStart }: PatchHunk,
  oldSide: readonly string[],
  cursor: number,
  path: string,
): number {
  if (oldSide.length === 0) {
    // Nothing to look for: the start names the line after which the new ones go.
    if (oldStart < cursor || oldStart > lines.length) throw new UnifiedPatchError(`Hunk start is outside ${path}.`);
    return oldStart;
  }
  const last = lines.length - oldSide.length;
  const matchesAt = (index: number) => oldSide.every((line, place) => line === lines[index + place]);
  const expected = Math.max(0, oldStart - 1);
  if (expected >= cursor && expected <= last && matchesAt(expected)) return expected;

  const next = (from: number) => lines.indexOf(oldSide[0] as string, from);
  let found = -1;
  for (let index = next(cursor); index >= 0 && index <= last; index = next(index + 1)) {
    if (!matchesAt(index)) continue;
    if (found >= 0) throw new UnifiedPatchError(`Patch context is ambiguous while applying ${path}.`);
    found = index;
  }
  if (found < 0) throw new UnifiedPatchError(`Context mismatch while applying ${path}.`);
  return found;
}
