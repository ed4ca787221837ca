import { splitLines } from '../texts/textLines';

/** Tells a change as a diff that replaces all lines, so that it goes the way of every other patch. */
export function buildWholeFileDiff(path: string, oldText: string, newText: string): string {
  const [removed, added] = [side('-', oldText), side('+', newText)];
  return [
    `--- a/${path}`,
    `+++ b/${path}`,
    `@@ -${removed.range} +${added.range} @@`,
    ...removed.lines,
    ...added.lines,
    '',
  ].join('\n');
}

function side(sign: '-' | '+', text: string): { range: string; lines: string[] } {
  const lines = splitLines(text);
  const isUnended = lines.length > 0 && !text.endsWith('\n');
  return {
    range: `${lines.length > 0 ? 1 : 0},${lines.length}`,
    lines: [...lines.map((line) => sign + line), ...(isUnended ? ['\\ No newline at end of file'] : [])],
  };
}
