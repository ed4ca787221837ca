const LINE_END = /(\r\n|\r|\n)/;
/** As far is an unchanged line looked for among changed ones. */
const REACH = 50;

interface Line {
  text: string;
  /** Empty for the last one. */
  end: string;
}

function linesOf(text: string): Line[] {
  const parts = text.split(LINE_END);
  return Array.from({ length: (parts.length + 1) / 2 }, (_, index) => ({
    text: parts[2 * index] ?? '',
    end: parts[2 * index + 1] ?? '',
  }));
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

  const [old, lines] = [linesOf(before), linesOf(text)];
  const isSame = (one: Line | undefined, other: Line | undefined) => one?.text === other?.text;
  let same = 0;
  while (same < lines.length && same < old.length && isSame(old[same], lines[same])) same += 1;
  let rest = 0;
  while (rest < Math.min(lines.length, old.length) - same && isSame(old.at(-1 - rest), lines.at(-1 - rest))) rest += 1;

  let next = same;
  let end = old[same - 1]?.end || first;
  const endOf = (line: Line, index: number) => {
    if (index < same) return old[index]?.end;
    if (index >= lines.length - rest) return old[index + old.length - lines.length]?.end;
    const reach = old.slice(next, Math.min(next + REACH, old.length - rest));
    const found = reach.findIndex(({ text }) => text === line.text);
    // As many lines as before: it has been rewritten in its place.
    if (found < 0) return lines.length === old.length ? old[index]?.end : undefined;
    next += found + 1;
    return reach[found]?.end;
  };
  return lines
    .map((line, index) => {
      if (index === lines.length - 1) return line.text;
      end = endOf(line, index) || end;
      return line.text + end;
    })
    .join('');
}
