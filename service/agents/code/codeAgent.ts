// Understands what somebody wants of their code, and hands the work to whoever can do it.
import { fillText, oneLine } from '../fillText';
import { codeWords } from './codeWords';
import { answerText, type CodeAnswer, type CodeRequest, type CodeTools, type SourceText } from './codeWork';
import { comment } from './comments';
import { explain } from './explain';
import { mend } from './mend';
import { kindIn, writeScript } from './newScript';
import { rename } from './rename';
import { scriptKinds } from './scripts';
import { commentMarks, extensionOf } from './source';

const MOST_FILES = 4;
const LONGEST_QUESTION = 120;

const renames = [
  /\b(?:rename|change|replace)\s+(?:the\s+)?(?:function|variable|method|class|signal|symbol|name)?\s*["'`]?(\w+)["'`]?\s+(?:to|with|into|as)\s+["'`]?(\w+)/i,
  /["'`]?([A-Za-z_]\w*)["'`]?(?:의\s*이름을|을|를)\s*["'`]?([A-Za-z_]\w*)["'`]?\s*(?:으로|로)/,
  /\b(?:renomme|remplace)\w*\s+(?:la\s+|le\s+|les\s+|l['’])?(?:fonction|variable|méthode|classe|signal)?\s*["'`]?(\w+)["'`]?\s+(?:en|par)\s+["'`]?(\w+)/i,
];
const wants = {
  recall:
    /\b(?:did (?:we|i|you)|earlier|previously|last time|we (?:talked|spoke|decided)|remember)\b|아까|이전에|지난번|전에 (?:말|얘기|이야기)|tout à l['’]heure|la dernière fois|précédemment|avons-nous/i,
  again: /\b(?:same|again|too|as well)\b|똑같이|같은|마찬가지|다시|(?:la )?même chose|pareil|encore/i,
  comment: /\b(?:comments?|document|docstrings?)\b|주석|comment(?:e|er|aires?)(?!\p{L})/iu,
  mend: /\b(?:fix|mend|repair|unused|warnings?|typos?|missing types?|clean ?up|not declared|undeclared|lint)\b|고쳐|수정|경고|오타|쓰이지 않는|타입|corrige|répare|inutilisée?s?|avertissements?/i,
  write:
    /\b(?:create|write|make|add|new|generate|build|give me)\b|만들|작성|추가|새로|써\s?줘|(?<!\p{L})(?:crée|créer|écris|ajoute|fais|nouveau|nouvelle|génère)(?!\p{L})/iu,
};

/** Files that the request names: by path, by file name, or by the name without its ending. */
function namedFiles({ text, graph }: CodeRequest): string[] {
  const said = text.toLowerCase();
  const isSource = (path: string) => extensionOf(path) in commentMarks;
  const names = (path: string) => path.toLowerCase().split('/').at(-1)!;
  const exact = graph.file_index.filter((path) => said.includes(names(path)));
  if (exact.length > 0) return exact;
  return graph.file_index.filter(isSource).filter((path) => {
    const stem = names(path).replace(/\.[^.]+$/, '');
    return (
      stem.length > 2 && new RegExp(`(?<![\\p{L}\\d_])${stem.replace(/[^\w]/g, '.')}(?![\\p{L}\\d_])`, 'u').test(said)
    );
  });
}

/** Files that declare something which the request names. */
function declaringFiles({ text, graph }: CodeRequest): string[] {
  const said = new Set(text.match(/[A-Za-z_]\w{3,}/g) ?? []);
  return graph.graph.nodes.filter(({ symbols }) => symbols.some(({ name }) => said.has(name))).map(({ path }) => path);
}

/** The files that the request is about, as they are now; asked for when it names none. */
async function filesOf(request: CodeRequest, tools: CodeTools, mayAsk: boolean): Promise<SourceText[]> {
  const paths = [...new Set([...request.selections.map(({ path }) => path), ...request.files.map(({ path }) => path)])];
  const wanted = [paths, namedFiles(request), declaringFiles(request)].find((some) => some.length > 0) ?? [];
  if (wanted.length > 0) return tools.read(wanted.slice(0, MOST_FILES));
  const scripts = request.graph.file_index.filter((path) => extensionOf(path) in commentMarks);
  if (!mayAsk || scripts.length === 0) return [];
  if (scripts.length === 1) return tools.read(scripts);
  const offered = scripts.slice(0, MOST_FILES);
  const chosen = await tools.choose(codeWords[request.language].whichFile, offered);
  return tools.read(
    typeof chosen === 'number'
      ? [offered[chosen]!]
      : scripts.filter((path) => path.endsWith(chosen.trim())).slice(0, 1),
  );
}

function joined(answers: CodeAnswer[]): CodeAnswer {
  return {
    text: answers.map(({ text }) => text).join('\n\n'),
    summary: answers.map(({ summary }) => summary).join(' '),
    changes: answers.flatMap(({ changes }) => changes),
  };
}

async function recall(request: CodeRequest, tools: CodeTools): Promise<CodeAnswer> {
  const words = codeWords[request.language];
  const asked = request.text.match(/[\p{L}\p{N}_]{4,}/gu) ?? [];
  // The longest words say most; everything when none of them was ever spoken of.
  for (const word of asked.sort((one, other) => other.length - one.length).slice(0, 3)) {
    const block = (await tools.recall(word)).at(-1);
    if (!block) continue;
    const question = oneLine(block.user.text).slice(0, LONGEST_QUESTION);
    return answerText(
      `${fillText(words.remembers, { question })}\n\n> ${block.assistant.text.replaceAll('\n', '\n> ')}`,
    );
  }
  return answerText(words.nothingRemembered);
}

export async function answerRequest(request: CodeRequest, tools: CodeTools): Promise<CodeAnswer> {
  const words = codeWords[request.language];
  if (wants.recall.test(request.text)) return recall(request, tools);

  const isClear = [wants.comment, wants.mend, wants.write].some((pattern) => pattern.test(request.text));
  const last = request.recent.at(-1);
  if (!isClear && last && wants.again.test(request.text)) {
    // "The same for rope.gd" is no longer about the file of the last time.
    const before = namedFiles(request).length > 0 ? last.user.text.replace(/[\w/.-]+\.\w+/g, '') : last.user.text;
    return answerRequest({ ...request, text: `${before} ${request.text}`, recent: [] }, tools);
  }

  const names = renames.map((pattern) => pattern.exec(request.text)).find((found) => found !== null);
  if (names) return rename(request, tools, names[1]!, names[2]!);
  if (wants.comment.test(request.text)) {
    return joined((await filesOf(request, tools, true)).map((file) => comment(request, file)));
  }
  if (wants.mend.test(request.text)) {
    return joined((await filesOf(request, tools, true)).map((file) => mend(request, file)));
  }
  const kind = wants.write.test(request.text) && kindIn(request);
  if (kind) return writeScript(request, kind, tools);

  const files = await filesOf(request, tools, false);
  if (files.length > 0) return explain(request, files);
  const kinds = scriptKinds.map(({ called }) => called[request.language]).join(', ');
  return answerText(fillText(words.unsure, { kinds }));
}
