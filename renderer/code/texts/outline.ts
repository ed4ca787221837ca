import type { Lines } from './sameLines';

/** A text as its named parts, in their order, with the lines between them. */
export interface Outline {
  /** The key of each part, and each line between them. */
  order: string[];
  parts: Map<string, Lines>;
}

/** Begins a part, and has its name in the groups. */
const HEAD = new RegExp(
  [
    /^\s*(?:(?:@|export|onready).* )?(?:static |local )?(?:func|function|def|var|const|signal|enum) +([^\s({=]+?):?(?:[\s(=]|$)/,
    // C# tells members of one name apart by their parameters.
    /^\s*(?:public|private|protected|internal|static|override|void)\b(.*?) *(?:[=;{]|$)/,
    /^using +(.+);/,
    // Methods of JavaScript, and functions of shaders.
    /^\s*(?!(?:if|for|while|switch|catch|else|return)\b)(?:[\w<>[\]]+ +)*(\w+) *\(.*\) *\{$/,
    // The sections of a scene.
    /^\[node name="(.*?)"(?:.*? parent="(.*?)")?/,
    /^\[(\w+) .*? id="?([^"\]]*)/,
  ]
    .map(({ source }) => source)
    .join('|'),
);
/** Begins a part that has others in it: a type its members, and an entry of JSON its own. */
const OUTER_HEAD = /^\s*(?:(?:[a-z]+ +)*(?:class|struct|interface|record) +([^\s:{<(=]+)|("[^"]*"): *[{[]$)/;
/** Comments and annotations belong to what they stand above. */
const ABOVE_HEAD = /^\s*(?:#|\/\/|\/?\*|--|@|\[[^=]*\]$)/;
const COMMENT = /^\s*(?:#|\/\/|--)/;
const BRACKET = /^\s*(?:[{}\])]|end\b)/;

/** No line begins like a key. */
const KEY = '\0';
export const isKey = (line: string): boolean => line.startsWith(KEY);
const isBlank = (line: string): boolean => line.trim() === '';
/** What may stand beside others as it is; the members of JSON have commas between them. */
export const isWhole = (line: string): boolean => isBlank(line) || (isKey(line) && !line.startsWith(`${KEY}"`));
/** The sections of a scene aren't indented. */
const depthOf = (line: string): number => (line.startsWith('[') ? -1 : line.search(/\S/));

const headOf = (line: string) => OUTER_HEAD.exec(line) ?? HEAD.exec(line);

/** What is in a part, below its head; null where it has no other parts. */
export function outlineInside(part: Lines): Outline | null {
  const head = part.findIndex((line) => headOf(line));
  return OUTER_HEAD.test(part[head] ?? '') ? outlineOf(part, head + 1) : null;
}

export function outlineOf(lines: Lines, start = 0): Outline {
  const found: (string | { name: string; part: Lines })[] = lines.slice(0, start);
  const counts = new Map<string, number>();
  for (let at = start; at < lines.length; ) {
    let head = at;
    while (head < lines.length - 1 && ABOVE_HEAD.test(lines[head]!) && !headOf(lines[head]!)) head += 1;
    const name = headOf(lines[head]!)?.slice(1).filter(Boolean).join('\n');
    if (name === undefined) for (; at <= head; at += 1) found.push(lines[at]!);
    else {
      const end = endOfPart(lines, head);
      found.push({ name, part: lines.slice(at, end) });
      counts.set(name, (counts.get(name) ?? 0) + 1);
      at = end;
    }
  }
  const order: string[] = [];
  const parts = new Map<string, Lines>();
  const seen = new Map<string, number>();
  for (const line of found) {
    if (typeof line === 'string') {
      order.push(line);
      continue;
    }
    const { name, part } = line;
    const count = counts.get(name)!;
    const place = (seen.get(name) ?? 0) + 1;
    seen.set(name, place);
    // Several parts with one name can't be told apart, nor followed when they change places: each then counts as a single line,
    // which only one side may change. Types and entries are still compared by what is in them.
    const key = `${KEY}${name}\n${place} of ${count}`;
    order.push(key);
    parts.set(key, count > 1 && !outlineInside(part) ? [part.join('\n')] : part);
  }
  return { order, parts };
}

/** A part has all that is indented below its head, with the brackets around that and the code that is commented out there. */
function endOfPart(lines: Lines, head: number): number {
  const depth = depthOf(lines[head]!);
  let end = head + 1;
  for (let at = end; at < lines.length; at += 1) {
    const line = lines[at]!;
    if (depthOf(line) > depth || (depthOf(line) === depth && BRACKET.test(line))) end = at + 1;
    else if (!isBlank(line) && !COMMENT.test(line)) break;
  }
  return end;
}
