// A text can be Markdown by its letters only: a model in a loop, a log, pasted data. The renderer takes minutes for such a
// text, or overflows the stack. This looks at it in one pass, without any recursion, and rather counts too much than too little.
import { MOST_LEVELS } from '../../core/isTooDeep';

/** Between two blank lines, outside code: words weigh little, marks whole, and each item of a list and row of a table more. */
const HEAVIEST_PARAGRAPH = 20_000;
const ITEM = /^\s*(?:(?:[-+*]|\d{1,9}[.)]) |\|)/;
const weightOf = (line: string, content: string) =>
  (ITEM.test(line) ? 12 : 0) + content.length / 4 + (content.match(MARKS)?.length ?? 0);
/** Marks in a paragraph that nothing closes: the renderer compares each with all before it, and anew with each word. */
const MOST_OPEN = 1000;

const FENCE = /^ {0,3}(`{3,}|~{3,})/;
/** A quote, or an item of a list with the spaces that its content is indented by. */
const CONTAINER = / {0,3}(?:(>) ?|(?:[-+*]|\d{1,9}[.)])(?: {1,4}(?! )| |$))/y;
/** An escaped character, or marks that can stand in pairs around a text. */
const MARKS = /\\.|\*+|_+|~{2,}|\[|\]/g;

/** Whether a text is drawn as it was written. */
export function isBeyondMarkdown(text: string): boolean {
  const containers = new Containers();
  let paragraph: string[] = [];
  let weight = 0;
  for (const line of text.split('\n')) {
    const content = containers.read(line.replaceAll('\t', '    '));
    if (containers.depth > MOST_LEVELS) return true;
    if (content) {
      paragraph.push(content);
      weight += weightOf(line, content);
      if (weight > HEAVIEST_PARAGRAPH) return true;
    } else {
      if (pairsIn(paragraph.join('\n')) > MOST_LEVELS) return true;
      paragraph = [];
      weight = 0;
    }
  }
  return pairsIn(paragraph.join('\n')) > MOST_LEVELS;
}

/** The quotes and items of lists that the last line stands in. */
class Containers {
  /** How far the content of each is indented; 0 for a quote. */
  private open: number[] = [];
  private fence: { marks: string; depth: number } | null = null;
  private isAfterText = false;

  get depth(): number {
    return this.open.length;
  }

  /** Answers what stands in them; nothing for code. */
  read(line: string): string {
    let at = 0;
    let matched = 0;
    for (const width of this.open) {
      const start = afterSpaces(line, at);
      if (width > 0 && start < line.length && start - at < width) break;
      if (width === 0 && line[start] !== '>') break;
      at = width > 0 ? Math.min(at + width, line.length) : start + (line[start + 1] === ' ' ? 2 : 1);
      matched += 1;
    }
    if (this.fence && matched >= this.fence.depth) {
      const { marks } = this.fence;
      const rest = line.slice(at).trim();
      if (rest.startsWith(marks) && rest.replaceAll(marks[0]!, '') === '') this.fence = null;
      return '';
    }
    this.fence = null;

    const inner: number[] = [];
    const ruled = ruleIn(line);
    while (at < ruled && inner.length <= MOST_LEVELS) {
      CONTAINER.lastIndex = at;
      const [mark, isQuote] = CONTAINER.exec(line) ?? [];
      if (!mark) break;
      inner.push(isQuote ? 0 : mark.length);
      at += mark.length;
    }
    const content = line.slice(at).trim();
    // A line that only goes on with a text may leave out the marks before it.
    const isLazy = this.isAfterText && inner.length === 0 && content !== '';
    if (!isLazy) this.open = [...this.open.slice(0, matched), ...inner];
    this.isAfterText = content !== '';
    const [, marks] = FENCE.exec(line.slice(at)) ?? [];
    if (!marks) return content;
    this.fence = { marks, depth: this.open.length };
    return '';
  }
}

function afterSpaces(line: string, from: number): number {
  let at = from;
  while (line[at] === ' ') at += 1;
  return at;
}

/** Where a line between two parts begins, which looks like the items of many lists; else the end. */
function ruleIn(line: string): number {
  const text = line.trimEnd();
  const mark = text.at(-1) ?? '';
  if (!'-*_'.includes(mark)) return line.length;
  let start = text.length;
  while (start > 0 && (text[start - 1] === mark || text[start - 1] === ' ')) start -= 1;
  return text.slice(start).replaceAll(' ', '').length < 3 ? line.length : start;
}

/** How many pairs of marks stand in each other; without a limit where far too many are open. */
function pairsIn(text: string): number {
  const kinds = new Map<string, { open: number[]; deepest: number }>();
  for (const { 0: marks, index } of text.matchAll(MARKS)) {
    const name = marks[0] === ']' ? '[' : marks[0]!;
    if (name === '\\') continue;
    const kind = kinds.get(name) ?? { open: [], deepest: 0 };
    kinds.set(name, kind);
    const { open } = kind;
    const closes = name === '[' ? marks === ']' : /\S/.test(text[index - 1] ?? ' ');
    const opens = name === '[' ? marks === '[' : /\S/.test(text[index + marks.length] ?? ' ');
    let left = marks.length;
    for (; closes && left > 0 && open.length > 0; left -= 1) {
      const pairs = open.pop()! + 1;
      kind.deepest = Math.max(kind.deepest, pairs);
      if (open.length > 0) open.push(Math.max(open.pop()!, pairs));
    }
    for (; opens && left > 0; left -= 1) open.push(0);
  }
  const found = [...kinds.values()];
  if (found.some(({ open }) => open.length > MOST_OPEN)) return Number.POSITIVE_INFINITY;
  return found.reduce((sum, { deepest }) => sum + deepest, 0);
}
