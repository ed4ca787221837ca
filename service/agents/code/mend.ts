// Small repairs that need no judgement: what is never used goes, what has an obvious type says so, and a name that nobody
// has declared becomes the one that was meant.
import { fillText } from '../fillText';
import { codeWords } from './codeWords';
import { answerText, type CodeAnswer, type CodeRequest, modify, type SourceText } from './codeWork';
import { extensionOf, functionsOf, type SourceFunction } from './source';
import { type LineEdit, linesOf } from './unifiedDiff';

type Mend = {
  kind: 'unused' | 'parameter' | 'type' | 'returns' | 'spelling';
  at: number;
  name: string;
  from?: string;
  line: string | null;
};

/** How often a whole word, or a pattern that begins with one, stands in a text. */
const times = (text: string, name: string) => text.match(new RegExp(`(?<!\\w)${name}(?!\\w)`, 'g'))?.length ?? 0;

/** The type that a value shows. */
function typeOf(value: string): string | null {
  const known: [RegExp, string][] = [
    [/^-?\d+$/, 'int'],
    [/^-?\d+\.\d*$/, 'float'],
    [/^"[^"]*"$/, 'String'],
    [/^(?:true|false)$/, 'bool'],
    [/^\[.*\]$/, 'Array'],
    [/^\{.*\}$/, 'Dictionary'],
    [/^(?:Vector[234]i?|Color|Rect2i?|Transform[23]D|Basis|Quaternion)\(.*\)$/, ''],
  ];
  const found = known.find(([pattern]) => pattern.test(value));
  return found ? found[1] || value.slice(0, value.indexOf('(')) : null;
}

function mendGdFunction(lines: string[], { name, parameters, returns, start, end }: SourceFunction): Mend[] {
  const body = lines.slice(start + 1, end + 1).join('\n');
  const mends: Mend[] = [];
  let head = lines[start]!;
  for (const parameter of parameters) {
    const word = /^\w+/.exec(parameter)?.[0];
    if (!word || word.startsWith('_') || times(body, word) > 0) continue;
    head = head.replace(new RegExp(`([(,]\\s*)${word}\\b`), `$1_${word}`);
    mends.push({ kind: 'parameter', at: start, name: word, line: head });
  }
  if (returns === null && !/^\s*return[ \t]+\S/m.test(body)) {
    head = head.replace(/\)\s*:/, ') -> void:');
    mends.push({ kind: 'returns', at: start, name, line: head });
  }
  const statements = lines.slice(start + 1, end + 1).filter((line) => /^\s*[^\s#]/.test(line)).length;
  for (let at = start + 1; at <= end; at++) {
    const local = /^\s*var\s+(\w+)[^=]*(?:=\s*(.*?)\s*)?$/.exec(lines[at]!);
    // A call may do more than give a value.
    if (local && times(body, local[1]!) === 1 && !local[2]?.includes('(')) {
      // A function can't be empty.
      const left = statements > 1 ? null : lines[at]!.replace(/\S.*$/, 'pass');
      mends.push({ kind: 'unused', at, name: local[1]!, line: left });
    }
  }
  return mends;
}

function mendGd(lines: string[]): Mend[] {
  const mends = functionsOf('x.gd', lines.join('\n')).flatMap((found) => mendGdFunction(lines, found));
  const gone = new Set(mends.filter(({ kind }) => kind === 'unused').map(({ at }) => at));
  const isSetAgain = (name: string) => times(lines.join('\n'), `${name}\\s*[-+*/]?=(?!=)`) > 1;
  for (const [at, line] of lines.entries()) {
    const untyped = /^(\s*(?:@export\s+)?var\s+)(\w+)\s*=\s*(.+?)\s*$/.exec(line);
    const type = untyped && !gone.has(at) ? typeOf(untyped[3]!) : null;
    // A number that begins whole may be given a fraction later.
    if (!untyped || !type || (type === 'int' && isSetAgain(untyped[2]!))) continue;
    mends.push({ kind: 'type', at, name: untyped[2]!, line: `${untyped[1]}${untyped[2]}: ${type} = ${untyped[3]}` });
  }
  return mends;
}

function mendCs(lines: string[]): Mend[] {
  return functionsOf('x.cs', lines.join('\n')).flatMap(({ start, end }) => {
    const body = lines.slice(start, end + 1).join('\n');
    return lines.slice(start, end + 1).flatMap((line, index): Mend[] => {
      const local = /^\s*(?:var|int|float|double|bool|string|Vector[23])\s+(\w+)\s*(?:=\s*([^(]*))?;\s*$/.exec(line);
      return local && times(body, local[1]!) === 1
        ? [{ kind: 'unused', at: start + index, name: local[1]!, line: null }]
        : [];
    });
  });
}

/** How many letters have to change, up to a limit. */
function distance(one: string, other: string): number {
  let row = Array.from({ length: other.length + 1 }, (_, index) => index);
  for (const [at, letter] of [...one].entries()) {
    const next = [at + 1];
    for (const [index, known] of [...other].entries()) {
      next.push(Math.min(next[index]! + 1, row[index + 1]! + 1, row[index]! + (letter === known ? 0 : 1)));
    }
    row = next;
  }
  return row.at(-1)!;
}

const speaksOfSpelling =
  /not declared|undeclared|undefined|unknown|typo|spell|misspel|선언|오타|철자|non déclaré|inconnu|faute|orthographe/i;

/** A word of the request that stands once in the file, and nearly like one that stands there often. */
function mendSpelling(lines: string[], request: string): Mend[] {
  if (!speaksOfSpelling.test(request)) return [];
  const text = lines.join('\n');
  const names = [...new Set(text.match(/[A-Za-z_]\w{2,}/g) ?? [])];
  return [...new Set(request.match(/[A-Za-z_]\w{2,}/g) ?? [])].flatMap((wrong): Mend[] => {
    if (times(text, wrong) !== 1) return [];
    const near = names
      .filter((name) => name !== wrong && times(text, name) > 1 && distance(name, wrong) <= 2)
      .sort((name, other) => distance(name, wrong) - distance(other, wrong))[0];
    const at = lines.findIndex((line) => times(line, wrong) > 0);
    const line = near && lines[at]!.replace(new RegExp(`(?<!\\w)${wrong}(?!\\w)`), near);
    return near && line ? [{ kind: 'spelling', at, name: near, from: wrong, line }] : [];
  });
}

export function mend({ language, selections, text: request }: CodeRequest, file: SourceText): CodeAnswer {
  const words = codeWords[language];
  const lines = linesOf(file.text);
  const slots = { path: file.path };
  const byExtension = { gd: mendGd, cs: mendCs }[extensionOf(file.path)];
  const spelling = mendSpelling(lines, request);
  if (!byExtension && spelling.length === 0) return answerText(fillText(words.cannotMend, slots));

  const chosen = selections.filter(({ path }) => path === file.path);
  const isChosen = ({ at }: Mend) =>
    chosen.length === 0 || chosen.some(({ startLine, endLine }) => at >= startLine - 1 && at < endLine);
  const mends = spelling.length > 0 ? spelling : byExtension!(lines).filter(isChosen);
  if (mends.length === 0) return answerText(fillText(words.nothingToMend, slots));

  // Several repairs of one line build on each other: the last one holds them all.
  const last = new Map(mends.map((repair) => [repair.at, repair.line]));
  const edits = [...last]
    .sort(([one], [other]) => one - other)
    .map(([at, line]): LineEdit => ({ at, remove: 1, insert: line === null ? [] : [line] }));
  const list = mends
    .sort((one, other) => one.at - other.at)
    .map(({ kind, name, from = '', at }) => `- ${fillText(words.mends[kind], { name, from, line: String(at + 1) })}`);
  return answerText([fillText(words.mended, slots), '', ...list].join('\n'), [modify(file, edits)]);
}
