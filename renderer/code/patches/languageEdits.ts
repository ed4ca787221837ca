// The edits that language servers propose, in the terms of their protocol.
import type { Position, TextEdit, WorkspaceEdit } from 'vscode-languageserver-protocol';

/** The edits of each document, by its URI. */
export function workspaceEditToFileEdits({ changes = {}, documentChanges = [] }: WorkspaceEdit) {
  const byDocument = new Map<string, TextEdit[]>(Object.entries(changes));
  for (const change of documentChanges) {
    if (!('textDocument' in change)) {
      throw new Error('File creation, rename and deletion actions are not supported by this language edit preview.');
    }
    const { uri } = change.textDocument;
    // Drops duplicates: some servers send the same edits in both forms, for clients that know only one.
    const told = new Set(changes[uri]?.map(editKey));
    const edits = change.edits.filter((edit): edit is TextEdit => {
      if (!('newText' in edit)) throw new Error('Snippet workspace edits are not supported');
      return !told.has(editKey(edit));
    });
    byDocument.set(uri, [...(byDocument.get(uri) ?? []), ...edits]);
  }
  return byDocument;
}

const editKey = ({ range: { start, end }, newText }: TextEdit): string =>
  [start.line, start.character, end.line, end.character, newText].join(':');

/** Edits may touch each other; those that insert at one place keep their order. */
export function applyTextEdits(text: string, edits: readonly TextEdit[]): string {
  const offsetOf = offsetsIn(text);
  const replacements = edits
    .map(({ range, newText }) => ({ start: offsetOf(range.start), end: offsetOf(range.end), newText }))
    .sort((a, b) => a.start - b.start || a.end - b.end);
  let edited = '';
  let copied = 0;
  for (const { start, end, newText } of replacements) {
    if (start < copied || end < start) throw new Error('Overlapping language edits');
    edited += text.slice(copied, start) + newText;
    copied = end;
  }
  return edited + text.slice(copied);
}

function offsetsIn(text: string): (position: Position) => number {
  const lines = text.split('\n');
  const starts = [0];
  for (const line of lines) starts.push((starts.at(-1) as number) + line.length + 1);
  return ({ line, character }) => {
    const length = lines[line]?.replace(/\r$/, '').length ?? -1;
    if (!(character >= 0 && character <= length)) throw new Error('Invalid language edit range');
    return (starts[line] as number) + character;
  };
}
