import { pairLines } from './pairLines';

const LINE_END = /(\r\n|\r|\n)/;

/** The lines, and the end of each but the last. */
function linesOf(text: string): { lines: string[]; ends: string[] } {
  const parts = text.split(LINE_END);
  return { lines: parts.filter((_, index) => index % 2 === 0), ends: parts.filter((_, index) => index % 2 === 1) };
}

/** Whether all lines end in one way; the text of an editor always does. */
export const hasOneLineEnd = (text: string): boolean => new Set(text.match(/\r\n|\r|\n/g)).size < 2;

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
  let end = first;
  return lines
    .map((line, index) => {
      if (index === lines.length - 1) return line;
      const own = old.ends[pairs[index] ?? -1] ?? end;
      // "\r" and "\n" around an empty line would become one line end, and the line be gone.
      if (line !== '' || end + own !== '\r\n') end = own;
      return line + end;
    })
    .join('');
}
