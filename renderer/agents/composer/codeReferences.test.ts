// @vitest-environment node
import { describe, expect, it } from 'vitest';
import {
  codeReferenceLabel,
  dedupeCodeReferences,
  findMentionTokens,
  flattenFileTree,
  parseCodeReferenceClipboard,
  parseMentionToken,
  selectionToLineRange,
} from './codeReferences';

// Only digits after the last colon are lines, which leaves the colon of "C:/" in the path. Lines
// count from 1 and may not run backwards, so ":0" and ":9-3" are refused altogether instead of
// being read as a whole file.
it.each([
  ['@src/a.gd', { path: 'src/a.gd' }],
  [' @src/a.gd:10-20 ', { path: 'src/a.gd', startLine: 10, endLine: 20 }],
  ['src/a.gd:7', { path: 'src/a.gd', startLine: 7, endLine: 7 }],
  ['C:/x.gd:3', { path: 'C:/x.gd', startLine: 3, endLine: 3 }],
  ['@a.gd:0', null],
  ['@a.gd:9-3', null],
  ['@', null],
])('reads the mention %j', (token, expected) => {
  expect(parseMentionToken(token)).toEqual(expected);
});

it('finds mentions between words, without the punctuation after them', () => {
  const text = 'see @lib/x.gd:4, please, (@no) mail@x.kr or\n@b.gd:0 @ @, @c.gd';
  const tokens = findMentionTokens(text);
  expect(tokens.map(({ raw }) => raw)).toEqual(['@lib/x.gd:4', '@c.gd']);
  // The positions must fit the original text, because the message is cut at them.
  expect(tokens.map(({ start, end }) => text.slice(start, end))).toEqual(['@lib/x.gd:4', '@c.gd']);
  expect(tokens[0]?.selection).toEqual({ path: 'lib/x.gd', startLine: 4, endLine: 4 });
});

it('takes two ways to write a path for one reference, and other lines for another', () => {
  const lines = { startLine: 3, endLine: 9 };
  expect(
    dedupeCodeReferences([
      { path: 'src\\a.gd', ...lines, content: 'first' },
      { path: './src/a.gd', ...lines },
      { path: 'src/a.gd' },
    ]),
  ).toEqual([{ path: 'src/a.gd', ...lines, content: 'first' }, { path: 'src/a.gd' }]);
});

// The mark for a whole file outweighs its lines, and a start without an end isn't shown as a
// range.
it.each([
  [{ startLine: 3, endLine: 9 }, '@src/a.gd · L3–L9'],
  [{ startLine: 3, endLine: 9, fullFile: true }, '@src/a.gd'],
  [{ startLine: 3 }, '@src/a.gd'],
])('labels a reference %j', (lines, label) => {
  expect(codeReferenceLabel({ path: './src/a.gd', ...lines })).toBe(label);
});

interface TreeNode {
  name: string;
  kind: 'file' | 'folder';
  children?: TreeNode[];
}

// The root's own name is in no path, and a folder adds a prefix but no entry. Its files come
// before the siblings that follow it.
it('lists the files of a tree with their paths below its root', () => {
  const file = (name: string): TreeNode => ({ name, kind: 'file' });
  const scripts: TreeNode = { name: 'Scripts', kind: 'folder', children: [file('hero.gd')] };
  const root: TreeNode = { name: 'root', kind: 'folder', children: [scripts, file('README.md')] };
  expect(flattenFileTree(root)).toEqual([
    { path: 'Scripts/hero.gd', label: 'hero.gd', node: scripts.children?.[0] },
    { path: 'README.md', label: 'README.md', node: root.children?.[1] },
  ]);
});

describe('parseCodeReferenceClipboard', () => {
  const copied = { version: 1, path: '.\\src\\a.gd', startLine: 2, endLine: 3, content: 'x' };

  it('reads what the editor copied, with or without its text', () => {
    expect(parseCodeReferenceClipboard(JSON.stringify(copied))).toEqual({ ...copied, path: 'src/a.gd' });
    // JSON.stringify drops a key that is undefined, so this text has no content at all. A null
    // would stay in the text, and is refused below.
    expect(parseCodeReferenceClipboard(JSON.stringify({ ...copied, content: undefined }))?.endLine).toBe(3);
  });

  it.each([{ version: 2 }, { path: ' ' }, { startLine: 0 }, { endLine: 1 }, { startLine: 1.5 }, { content: null }])(
    'refuses %j',
    (fault) => {
      expect(parseCodeReferenceClipboard(JSON.stringify({ ...copied, ...fault }))).toBeNull();
    },
  );

  // The empty text and "{" already fail as JSON, while "null" and "[]" parse and fail the schema.
  // Both ways end in null, without an exception for the caller.
  it.each(['', 'null', '[]', '{'])('refuses the text %j', (text) => {
    expect(parseCodeReferenceClipboard(text)).toBeNull();
  });
});

it.each([
  [[4, 7, 1], { startLine: 4, endLine: 6 }],
  [[4, 7, 2], { startLine: 4, endLine: 7 }],
  [[4, 4, 1], { startLine: 4, endLine: 4 }],
  [[4, 3, 5], null],
  [[0, 3, 5], null],
  [[4, Number.NaN, 5], null],
])('turns the selection %j into lines', ([startLineNumber = 0, endLineNumber = 0, endColumn = 0], expected) => {
  const selection = { startLineNumber, endLineNumber, endColumn };
  expect(selectionToLineRange({ ...selection, isEmpty: false })).toEqual(expected);
  // An empty selection gives null even at positions that are valid otherwise.
  expect(selectionToLineRange({ ...selection, isEmpty: true })).toBeNull();
});
