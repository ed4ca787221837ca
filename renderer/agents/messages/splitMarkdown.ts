const FENCE = /^ {0,3}(`{3,}|~{3,})/;
const LIST_ITEM = /^(?:[-*+]|\d{1,9}[.)])(?:\s|$)/;

/** Footnotes and the addresses of links can stand far from where they are used. */
const DEFINITION = /^ {0,3}\[[^\]]+\]:/m;

/**
 * Cuts a Markdown text into pieces that can be drawn each for itself. A text that grows changes its last piece only.
 */
export function splitMarkdown(text: string): string[] {
  if (DEFINITION.test(text)) return [text];
  const pieces: string[] = [];
  let lines: string[] = [];
  let fence: string | null = null;
  let afterBlank = false;
  for (const line of text.split('\n')) {
    const [, marks] = FENCE.exec(line) ?? [];
    const inFence = fence !== null;
    if (fence === null) fence = marks ?? null;
    // A fence ends with as many marks, and nothing behind them.
    else if (marks?.startsWith(fence) && line.trim() === marks) fence = null;

    const inList = LIST_ITEM.test(lines[0] ?? '');
    // What is indented, and the next item of a list, belong to what stands above.
    const begins = afterBlank && !inFence && /^\S/.test(line) && !(inList && LIST_ITEM.test(line));
    if (begins && lines.length > 0) {
      pieces.push(lines.join('\n'));
      lines = [];
    }
    lines.push(line);
    afterBlank = !inFence && line.trim() === '';
  }
  return [...pieces, lines.join('\n')].filter((piece) => piece.trim() !== '');
}
