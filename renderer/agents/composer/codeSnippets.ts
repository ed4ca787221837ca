// Cuts pieces out of source texts. Lines are counted from 1, and every line end becomes LF.
import type { CodeQuery } from '../codeAgent/codeQueries';

interface CodeSnippet {
  startLine: number;
  endLine: number;
  content: string;
}

const linesOf = (text: string) => text.replaceAll('\r\n', '\n').split('\n');

export function countTextLines(text: string): number {
  return linesOf(text).length;
}

/** null when the text doesn't have all of these lines. */
export function sliceTextLines(text: string, startLine = 1, lastLine?: number): CodeSnippet | null {
  const lines = linesOf(text);
  const endLine = lastLine ?? lines.length;
  const areWhole = Number.isInteger(startLine) && Number.isInteger(endLine);
  if (!areWhole || startLine < 1 || endLine < startLine || endLine > lines.length) return null;
  return { startLine, endLine, content: lines.slice(startLine - 1, endLine).join('\n') };
}

export function leadingIndentWidth(line: string): number {
  const [indent = ''] = /^[ \t]*/.exec(line) ?? [];
  return indent.replaceAll('\t', '  ').length;
}

function braceDelta(line: string): number {
  return line.split('{').length - line.split('}').length;
}

function looksLikeDeclarationLine(line: string): boolean {
  return /\b(?:class|def|func|function|interface|enum|struct|const|let|var|signal)\b/.test(line);
}

/** The last line of the block that begins at a line; both are counted from 0. */
export function findBlockEnd(lines: readonly string[], start: number): number {
  return findBracesEnd(lines, start) ?? findIndentEnd(lines, start);
}

function findBracesEnd(lines: readonly string[], start: number): number | null {
  let depth = 0;
  let hasBraces = false;
  for (const [offset, line] of lines.slice(start).entries()) {
    hasBraces ||= /[{}]/.test(line);
    depth += braceDelta(line);
    if (hasBraces && depth <= 0) return start + offset;
  }
  return null;
}

function findIndentEnd(lines: readonly string[], start: number): number {
  const base = leadingIndentWidth(lines[start] ?? '');
  const isBlank = (line: string) => line.trim() === '';
  const isInside = (line: string) => !isBlank(line) && leadingIndentWidth(line) > base;
  let end = start;
  for (const [offset, line] of lines.slice(start + 1).entries()) {
    const next = lines[start + offset + 2];
    const belongs = isBlank(line) ? next !== undefined && (isBlank(next) || isInside(next)) : isInside(line);
    if (!belongs) break;
    end += 1;
  }
  return end;
}

/** What the agent asks of a file: some lines, the blocks that a text stands in, or everything. */
export function findCodeSnippets(
  text: string,
  { startLine, endLine, query, maxResults = 1 }: Omit<CodeQuery, 'queryId' | 'path'>,
): CodeSnippet[] {
  const cut = (first?: number, last?: number) => {
    const snippet = sliceTextLines(text, first, last);
    return snippet ? [snippet] : [];
  };
  if (startLine !== undefined || endLine !== undefined) return cut(startLine ?? endLine, endLine ?? startLine);
  if (!query?.trim()) return cut();

  const lines = linesOf(text);
  const found = [...lines.keys()].filter((index) => lines[index]?.includes(query));
  const isDeclaration = (index: number) => looksLikeDeclarationLine(lines[index] ?? '');
  return [...found.filter(isDeclaration), ...found.filter((index) => !isDeclaration(index))]
    .slice(0, Math.max(0, Math.floor(maxResults)))
    .flatMap((index) => cut(index + 1, findBlockEnd(lines, index) + 1));
}
