// @vitest-environment node
import { expect, it } from 'vitest';
import type { TextEdit } from 'vscode-languageserver-protocol';
import { applyTextEdits, workspaceEditToFileEdits } from './languageEdits';

/** From line:character to line:character, counted from 0. */
function edit(place: string, newText: string): TextEdit {
  const [startLine = 0, start = 0, endLine = startLine, end = start] = place.split(/[: -]/).map(Number);
  return { range: { start: { line: startLine, character: start }, end: { line: endLine, character: end } }, newText };
}

it.each([
  ['in any order', [edit('2:0', 'end'), edit('0:0-0:2', 'AB')], 'AB\r\ncd\nend'],
  ['one after another at one place', [edit('0:1', '1'), edit('0:1', '2'), edit('0:1-0:2', '3')], 'a123\r\ncd\n'],
  ['that touch', [edit('0:1-0:2', 'x'), edit('0:0-0:1', 'y')], 'yx\r\ncd\n'],
  ['across lines, before the end of a Windows line', [edit('0:2-1:1', '')], 'abd\n'],
])('makes edits %s', (_, edits, expected) => {
  expect(applyTextEdits('ab\r\ncd\n', edits)).toBe(expected);
});

it.each([
  ['Overlapping language edits', [edit('0:0-1:1', ''), edit('1:0', 'x')]],
  ['Overlapping language edits', [edit('1:1-1:0', '')]],
  ['Invalid language edit range', [edit('0:3', 'x')]],
  ['Invalid language edit range', [edit('3:0', 'x')]],
  ['Invalid language edit range', [edit('0:NaN', 'x')]],
])('fails with "%s"', (message, edits) => {
  expect(() => applyTextEdits('ab\r\ncd\n', edits)).toThrow(message);
});

it('gathers the edits of each document, each once', () => {
  const [first, second, third] = [edit('0:0', 'a'), edit('0:0', 'b'), edit('1:0', 'c')];
  const inDocument = (uri: string, ...edits: TextEdit[]) => ({ textDocument: { uri, version: 1 }, edits });
  const edits = workspaceEditToFileEdits({
    changes: { 'file:///a': [first] },
    documentChanges: [
      inDocument('file:///a', first, second),
      inDocument('file:///b', third),
      inDocument('file:///a', third),
    ],
  });
  expect([...edits]).toEqual([
    ['file:///a', [first, second, third]],
    ['file:///b', [third]],
  ]);
  const rename = { kind: 'rename' as const, oldUri: 'file:///a', newUri: 'file:///b' };
  expect(() => workspaceEditToFileEdits({ documentChanges: [rename] })).toThrow(
    'are not supported by this language edit',
  );
  const snippet = { range: first.range, snippet: { kind: 'snippet' as const, value: '$0' } };
  const withSnippet = { textDocument: { uri: 'file:///a', version: 1 }, edits: [snippet] };
  expect(() => workspaceEditToFileEdits({ documentChanges: [withSnippet] })).toThrow('Snippet workspace edits');
});
