// Renames something in every file that speaks of it.
import { fillText } from '../fillText';
import { codeWords } from './codeWords';
import { answerText, type CodeAnswer, type CodeRequest, type CodeTools, editLines, modify } from './codeWork';

const renamable = /\.(gd|cs|lua|luau|py|js|ts|jsx|tsx|mjs|tscn|tres|go|rs|c|h|cpp|hpp|java|kt|rb|php|swift)$/i;

export async function rename(request: CodeRequest, tools: CodeTools, from: string, to: string): Promise<CodeAnswer> {
  const words = codeWords[request.language];
  const { file_index: paths, graph, truncated } = request.graph;
  // Stops before any file is read if a known symbol already has the new name, as the two could not
  // be told apart afterwards.
  const taken = graph.nodes.find(({ symbols }) => symbols.some(({ name }) => name === to));
  if (taken) return answerText(fillText(words.taken, { to, path: taken.path }));

  const holding = await tools.search(
    paths.filter((path) => renamable.test(path)),
    from,
  );
  // `\b` would not do, since `$` can be part of a name: renaming `speed` leaves `speed2` and
  // `$speed` alone.
  const name = new RegExp(`(?<![\\w$])${from.replace(/\$/g, '\\$&')}(?![\\w$])`, 'g');
  let count = 0;
  const changes = (await tools.read(holding)).flatMap((file) => {
    // The replacement is a function so that a `$` in `to` is taken literally, and so that each
    // occurrence is counted, not each line.
    const edits = editLines(file.text, (line) =>
      line.replace(name, () => {
        count += 1;
        return to;
      }),
    );
    // Files without an edit drop out, so `changes.length` is the number of files changed.
    return edits.length > 0 ? modify(file, edits) : [];
  });
  const slots = { from, to, count: String(count), files: String(changes.length) };
  const told = changes.length > 0 ? fillText(words.renamed, slots) : fillText(words.notFound, { name: from });
  const seen = truncated ? ` ${fillText(words.seenInPart, { files: String(paths.length) })}` : '';
  return answerText(told + seen, changes);
}
