// @vitest-environment node
import { describe, expect, it } from 'vitest';
import { countTextLines, findBlockEnd, findCodeSnippets, leadingIndentWidth, sliceTextLines } from './codeSnippets';

it('cuts lines out of a text, and nothing that the text lacks', () => {
  const text = 'one\r\ntwo\r\nthree';
  // Without a last line the cut runs to the end, and Windows line ends come back as plain ones.
  expect(sliceTextLines(text, 2)).toEqual({ startLine: 2, endLine: 3, content: 'two\nthree' });
  expect(sliceTextLines('')).toEqual({ startLine: 1, endLine: 1, content: '' });
  // In turn: past the third and last line, before the first, backwards, and not a whole number.
  for (const [first, last] of [
    [2, 4],
    [0, 1],
    [3, 2],
    [1.5, 2],
  ])
    expect(sliceTextLines(text, first, last)).toBeNull();
  expect(countTextLines('')).toBe(1);
});

it('counts a tab as two blanks', () => {
  // Two tabs and a blank make 2 + 2 + 1 = 5; the tab after the x is no indentation.
  expect(leadingIndentWidth('\t\t x\t')).toBe(5);
});

describe('findBlockEnd', () => {
  it.each([
    ['braces on one line', ['f() { x }', 'y'], 0],
    ['braces that begin on the next line', ['f()', '{', '  if (a) { b }', '}', 'c'], 3],
    ['an indented body', ['f:', '\tx', '\t\ty', 'g:'], 2],
    ['a body with a blank line', ['f:', '  x', '', '  y', '', 'g:'], 3],
    ['a line alone', ['x', 'y'], 0],
    ['braces that never close', ['f() {', '  x', 'g'], 1],
  ])('ends after %s', (_, lines, end) => {
    // Both index and result count from 0, and the result is the last line of the block itself.
    // Braces that never close fall back to the indentation.
    expect(findBlockEnd(lines, 0)).toBe(end);
  });
});

describe('findCodeSnippets', () => {
  const text = 'jump()\n\nfunc jump():\n\tup()\n\nfunc fall():\n\tjump()';
  const found = (query: Parameters<typeof findCodeSnippets>[1]) =>
    findCodeSnippets(text, query).map(({ startLine, endLine }) => [startLine, endLine]);

  it('prefers the declaration of what is asked for', () => {
    expect(findCodeSnippets(text, { query: 'jump' })).toEqual([
      { startLine: 3, endLine: 4, content: 'func jump():\n\tup()' },
    ]);
    // After the declaration the other places follow in the order of the text.
    expect(found({ query: 'jump', maxResults: 5 })).toEqual([
      [3, 4],
      [1, 1],
      [7, 7],
    ]);
    expect(found({ query: 'jump', maxResults: 0 })).toEqual([]);
    // Upper and lower case matter.
    expect(found({ query: 'Jump' })).toEqual([]);
  });

  it('gives the lines that are asked for, or the whole text', () => {
    // Lines outweigh the query, and one bound alone means that single line.
    expect(found({ startLine: 2, query: 'jump' })).toEqual([[2, 2]]);
    expect(found({ endLine: 3 })).toEqual([[3, 3]]);
    expect(found({ startLine: 6, endLine: 8 })).toEqual([]);
    expect(found({ query: ' ' })).toEqual([[1, 7]]);
  });
});
