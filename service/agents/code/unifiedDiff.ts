// Writes changes as unified diffs that fit the given text line by line.

/** Lines are counted from 0. Edits stand in the order of the text and don't overlap. */
export interface LineEdit {
  at: number;
  remove: number;
  insert: string[];
}

const CONTEXT = 3;

/** Without the empty piece after the last line end. */
export function linesOf(text: string): string[] {
  const lines = text.replaceAll('\r\n', '\n').split('\n');
  if (lines.at(-1) === '') lines.pop();
  return lines;
}

/** Neighbouring lines change together, so that what goes stands above what comes. */
function merged(edits: LineEdit[]): LineEdit[] {
  const whole: LineEdit[] = [];
  for (const edit of edits) {
    const last = whole.at(-1);
    if (last && last.at + last.remove === edit.at) {
      whole[whole.length - 1] = {
        at: last.at,
        remove: last.remove + edit.remove,
        insert: [...last.insert, ...edit.insert],
      };
    } else whole.push(edit);
  }
  return whole;
}

/** Edits whose surroundings touch share a hunk. */
function grouped(edits: LineEdit[]): LineEdit[][] {
  const groups: LineEdit[][] = [];
  for (const edit of merged(edits)) {
    const last = groups.at(-1)?.at(-1);
    if (last && edit.at - (last.at + last.remove) <= 2 * CONTEXT) groups.at(-1)!.push(edit);
    else groups.push([edit]);
  }
  return groups;
}

/** An empty side of a hunk names the line before it. */
const range = (start: number, count: number) => `${count === 0 ? start : start + 1},${count}`;

export function unifiedDiff(path: string, text: string, edits: LineEdit[]): string {
  const lines = linesOf(text);
  const diff = [`--- a/${path}`, `+++ b/${path}`];
  let shift = 0;
  for (const group of grouped(edits)) {
    const last = group.at(-1)!;
    const from = Math.max(0, group[0]!.at - CONTEXT);
    const to = Math.min(lines.length, last.at + last.remove + CONTEXT);
    const body: string[] = [];
    let next = from;
    const keepUntil = (end: number) => {
      for (; next < end; next++) body.push(` ${lines[next]}`);
    };
    for (const { at, remove, insert } of group) {
      keepUntil(at);
      for (; next < at + remove; next++) body.push(`-${lines[next]}`);
      body.push(...insert.map((line) => `+${line}`));
    }
    keepUntil(to);
    const grown = group.reduce((sum, { insert, remove }) => sum + insert.length - remove, 0);
    diff.push(`@@ -${range(from, to - from)} +${range(from + shift, to - from + grown)} @@`, ...body);
    shift += grown;
  }
  // Keeps the end of the old text, with or without a line break.
  return diff.join('\n') + (text.endsWith('\n') || text === '' ? '\n' : '');
}

export function creationDiff(path: string, text: string): string {
  const lines = linesOf(text);
  return [
    '--- /dev/null',
    `+++ b/${path}`,
    `@@ -0,0 +1,${lines.length} @@`,
    ...lines.map((line) => `+${line}`),
    '',
  ].join('\n');
}
