// Says what a selection, a file or a part of the project does.
import { fillText } from '../fillText';
import { codeWords } from './codeWords';
import { answerText, type CodeAnswer, type CodeRequest, inCode, type SourceText } from './codeWork';
import { describeLines } from './describe';
import { functionsOf } from './source';
import { linesOf } from './unifiedDiff';

const MOST_FUNCTIONS = 8;
const MOST_LINKS = 4;

/** Each function that the selection touches, or all of the file. */
function describeFile({ language, selections }: CodeRequest, { path, text }: SourceText): string[] {
  const words = codeWords[language];
  const lines = linesOf(text);
  const selection = selections.find((chosen) => chosen.path === path);
  const touches = ({ start, end }: { start: number; end: number }) =>
    !selection || (selection.startLine - 1 <= end && selection.endLine - 1 >= start);
  const functions = functionsOf(path, text).filter(touches);
  const line = (name: string, at: number, body: string[]) =>
    `- ${fillText(words.explains, { name, line: String(at + 1), deeds: describeLines(body, language, name) })}`;
  if (functions.length > 0) {
    return functions
      .slice(0, MOST_FUNCTIONS)
      .map(({ name, start, end }) => line(name, start, lines.slice(start + 1, end + 1)));
  }
  const [from, to] = selection ? [selection.startLine - 1, selection.endLine] : [0, lines.length];
  return [line(path.split('/').at(-1)!, from, lines.slice(from, to))];
}

export function explain(request: CodeRequest, files: SourceText[]): CodeAnswer {
  const words = codeWords[request.language];
  const { links } = request.graph.graph;
  const parts = files.map((file) => {
    const named = (paths: string[], text: string) =>
      paths.length > 0
        ? [fillText(text, { names: inCode([...new Set(paths)].slice(0, MOST_LINKS), request.language) })]
        : [];
    const around = [
      ...named(
        links.filter(({ from }) => from === file.path).map(({ to }) => to),
        words.uses,
      ),
      ...named(
        links.filter(({ to }) => to === file.path).map(({ from }) => from),
        words.usedBy,
      ),
    ];
    return [
      `**${file.path}**`,
      '',
      ...describeFile(request, file),
      ...(around.length > 0 ? ['', around.join(' ')] : []),
    ].join('\n');
  });
  return answerText(parts.join('\n\n'));
}
