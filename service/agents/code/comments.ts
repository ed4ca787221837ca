// Writes a comment above every function that has none.
import { capitalised, fillText } from '../fillText';
import { codeWords } from './codeWords';
import { answerText, type CodeAnswer, type CodeRequest, modify, type SourceText } from './codeWork';
import { describeLines } from './describe';
import { commentMarks, extensionOf, functionsOf } from './source';
import { type LineEdit, linesOf } from './unifiedDiff';

const aboveIsComment = (line: string | undefined) => line !== undefined && /^\s*(?:#|\/\/|--|\*\/|@|\[)/.test(line);

export function comment({ language, selections }: CodeRequest, file: SourceText): CodeAnswer {
  const words = codeWords[language];
  const lines = linesOf(file.text);
  const mark = commentMarks[extensionOf(file.path)] ?? '//';
  const chosen = selections.filter(({ path }) => path === file.path);
  const isChosen = (start: number, end: number) =>
    chosen.length === 0 || chosen.some(({ startLine, endLine }) => startLine - 1 <= end && endLine - 1 >= start);

  const edits = functionsOf(file.path, file.text)
    .filter(({ start, end }) => isChosen(start, end) && !aboveIsComment(lines[start - 1]))
    .map(({ name, start, end, indent }): LineEdit => {
      const sentence = capitalised(describeLines(lines.slice(start + 1, end + 1), language, name)).replaceAll('`', '');
      return { at: start, remove: 0, insert: [`${indent}${mark} ${sentence}.`] };
    });
  if (edits.length === 0) return answerText(fillText(words.alreadyCommented, { path: file.path }));
  const text = fillText(words.commented, { path: file.path, count: String(edits.length) });
  return answerText(text, [modify(file, edits)]);
}
