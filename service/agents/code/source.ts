// Reads source texts as far as the code agent needs it: which functions there are, and what each does.
import { linesOf } from './unifiedDiff';

export interface SourceFunction {
  name: string;
  parameters: string[];
  /** The declared type of what it gives back; null when there is none. */
  returns: string | null;
  /** Lines from 0, both within the function. */
  start: number;
  end: number;
  indent: string;
}

export const extensionOf = (path: string): string => /\.([^./]+)$/.exec(path)?.[1]?.toLowerCase() ?? '';

/** How a line that speaks about the code below it begins. */
export const commentMarks: Record<string, string> = {
  gd: '##',
  cs: '///',
  lua: '---',
  luau: '---',
  py: '#',
  js: '//',
  ts: '//',
  tsx: '//',
  jsx: '//',
  rs: '///',
  go: '//',
  cpp: '//',
  c: '//',
  java: '//',
  kt: '//',
};

const declarations: Record<string, RegExp> = {
  gd: /^(?<indent>\s*)(?:static\s+)?func\s+(?<name>\w+)\s*\((?<parameters>.*)\)\s*(?:->\s*(?<returns>[\w.[\]]+)\s*)?:/,
  py: /^(?<indent>\s*)(?:async\s+)?def\s+(?<name>\w+)\s*\((?<parameters>.*)\)\s*(?:->\s*(?<returns>.+?)\s*)?:/,
  lua: /^(?<indent>\s*)(?:local\s+)?function\s+(?:[\w.]+[.:])?(?<name>\w+)\s*\((?<parameters>.*?)\)/,
  cs: /^(?<indent>\s*)(?:(?:public|private|protected|internal|static|virtual|override|async|sealed|partial)\s+)+(?<returns>[\w<>,.?[\]]+)\s+(?<name>\w+)\s*\((?<parameters>[^)]*)\)\s*(?:\{|$|=>)/,
  other:
    /^(?<indent>\s*)(?:export\s+)?(?:default\s+)?(?:async\s+)?(?:function|func|fn|fun)\s+(?<name>\w+)\s*(?:<[^>]*>)?\((?<parameters>[^)]*)\)/,
};
declarations.luau = declarations.lua!;

const indentOf = (line: string) => /^\s*/.exec(line)![0].length;

/** The last line that is indented more than the first; in languages with braces, the closing one after it. */
function endOf(lines: string[], start: number): number {
  const base = indentOf(lines[start]!);
  let end = start;
  for (let index = start + 1; index < lines.length; index++) {
    const line = lines[index]!;
    if (line.trim() === '') continue;
    if (indentOf(line) > base || /^\s*\{/.test(line)) end = index;
    else return /^\s*(?:\}|end\b)/.test(line) ? index : end;
  }
  return end;
}

export function functionsOf(path: string, text: string): SourceFunction[] {
  const declaration = declarations[extensionOf(path)] ?? declarations.other!;
  const lines = linesOf(text);
  return lines.flatMap((line, start) => {
    const found = declaration.exec(line)?.groups;
    if (!found) return [];
    const parameters = found.parameters!.split(',').map((parameter) => parameter.trim());
    return {
      name: found.name!,
      parameters: parameters.filter((parameter) => parameter !== ''),
      returns: found.returns ?? null,
      start,
      end: endOf(lines, start),
      indent: found.indent!,
    };
  });
}

export interface Deeds {
  changes: string[];
  emits: string[];
  calls: string[];
  returns: string[];
}

/** Keywords, and helpers that say nothing about what a function does. */
const notCalls = new Set(
  `if elif for while match return and or not in is await super func function print assert preload load new switch catch
  using lock typeof nameof range abs absf clamp clampf ceil cos floor int float len lerp max maxf maxi min minf mini
  move_toward pow randf randi round sign signf sin sqrt str`.split(/\s+/),
);
const MOST_NAMED = 3;

/** What the lines do that can be seen from outside. */
export function deedsIn(lines: string[]): Deeds {
  const code = lines.map((line) => line.replace(/(["'])(?:\\.|(?!\1).)*\1/g, '""').replace(/\s*(?:#|\/\/|--).*$/, ''));
  const all = (pattern: RegExp) => code.flatMap((line) => [...line.matchAll(pattern)].map(([, name]) => name!));
  const locals = new Set(all(/\b(?:var|let|const|local|int|float|bool|string)\s+(\w+)/g));
  const some = (names: string[]) => [...new Set(names)].slice(0, MOST_NAMED);
  const emits = all(/\b(\w+)\.(?:emit|Invoke)\(/g).concat(all(/\bemit_signal\("*(\w+)/g));
  return {
    changes: some(
      all(/^\s*([A-Za-z_][\w.]*)\s*(?:[-+*/]|\?\?)?=(?!=)/g).filter((name) => !locals.has(name.split('.')[0]!)),
    ),
    emits: some(emits),
    calls: some(
      all(/(?<![.\w])([A-Za-z_]\w*)\s*\(/g).filter((name) => !notCalls.has(name) && !/^[A-Z]\w*\d?$/.test(name)),
    ),
    returns: some(all(/^\s*return\s+([^;]+);?\s*$/g).map((value) => value.trim())),
  };
}
