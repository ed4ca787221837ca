import type { TextModel } from '../editor/loadEditor';
import type { TextWithHistory } from './textWithHistory';

const MAX_STEPS = 1000;
/** The numbers by which the editor knows them. */
const LINE_ENDS = { lf: 0, crlf: 1 };

/**
 * Copies a text with its undo history, into a model with another URI: undoes everything in the given text and redoes
 * it, while the copy repeats each step.
 */
export function copyWithHistory(from: TextModel, create: (text: string) => TextModel): TextModel {
  const source = from as TextWithHistory;
  const text = source.getValue();
  let steps = 0;
  for (; steps < MAX_STEPS && source.canUndo(); steps += 1) source.undo();
  const copy = create(source.getValue());
  const repeating = source.onDidChangeContent(({ changes }) => {
    const edits = changes.map(({ range, text }) => ({ range, text }));
    copy.pushEditOperations(null, edits, () => null);
  });
  for (; steps > 0; steps -= 1) {
    copy.pushStackElement();
    source.redo();
  }
  repeating.dispose();
  copy.pushStackElement();
  if (copy.getEOL() !== source.getEOL()) copy.setEOL(LINE_ENDS[source.getEOL() === '\n' ? 'lf' : 'crlf']);
  if (copy.getValue() === text) return copy;
  // The steps have led to another text: the history is given up, not the text.
  copy.dispose();
  return create(text);
}
