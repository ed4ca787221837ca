import { pairLines } from './pairLines';

const LINE_END = /(\r\n|\r|\n)/;

/** The lines, and the end of each but the last. */
function linesOf(text: string): { lines: string[]; ends: string[] } {
  const parts = text.split(LINE_END);
  return { lines: parts.filter((_, index) => index % 2 === 0), ends: parts.filter((_, index) => index % 2 === 1) };
}

/** Whether all lines end in one way; the text of an editor always does. */
export const hasOneLineEnd = (text: string): boolean => new Set(text.match(/\r\n|\r|\n/g)).size < 2;

/** The ends of lines in a table as office programs write it: those within a cell, which stand in quotes, differ from a row's. */
function endsInTable(lines: readonly string[]): string[] {
  let isQuoted = false;
  return lines.map((line) => {
    if (line.split('"').length % 2 === 0) isQuoted = !isQuoted;
    return isQuoted ? '\n' : '\r\n';
  });
}

/**
 * A changed text whose lines end as they did before: whoever changes one line doesn't change the others. New lines end like
 * the one above them.
 */
export function keepLineEnds(before: string, text: string): string {
  const [first] = LINE_END.exec(before) ?? [];
  if (first === undefined || before === text) return text;
  if (hasOneLineEnd(before)) return text.replace(/\r\n|\r|\n/g, first);

  const [old, { lines }] = [linesOf(before), linesOf(text)];
  const pairs = pairLines(old.lines, lines);
  const oldInTable = endsInTable(old.lines);
  const inTable = old.ends.every((end, at) => end === oldInTable[at]) ? endsInTable(lines) : [];
  let end = first;
  return lines
    .map((line, index) => {
      if (index === lines.length - 1) return line;
      const from = pairs[index] ?? -1;
      const own = (old.lines[from] !== line && inTable[index]) || (old.ends[from] ?? end);
      // "\r" and "\n" around an empty line would become one line end, and the line be gone.
      if (line !== '' || end + own !== '\r\n') end = own;
      return line + end;
    })
    .join('');
}
