// Lets the code agent ask the client: for files, for places in them, for older parts of the conversation, for a choice.

import type { CodeTask } from './codeTasks';
import { codeWords } from './codeWords';
import type { CodeRequest, CodeTools } from './codeWork';

const SEARCHED_AT_ONCE = 400;

/** `textOf` reads a file that the client has delivered. */
export function codeTools(
  task: CodeTask,
  request: CodeRequest,
  textOf: (attachmentId: string) => string | undefined,
): CodeTools {
  const known = new Map(request.files.map((file) => [file.path, file]));
  let asked = 0;
  const queryId = () => {
    asked += 1;
    return `q${asked}`;
  };
  return {
    async read(paths) {
      const missing = paths.filter((path) => !known.has(path));
      const queries = missing.map((path) => ({ queryId: queryId(), path, delivery: 'file' }));
      const results = queries.length > 0 ? await task.ask('code_data', { queries }) : [];
      for (const match of results.flatMap(({ matches }) => matches)) {
        const text = match.type === 'file' ? textOf(match.attachmentId) : undefined;
        if (text !== undefined) known.set(match.path, { path: match.path, text });
      }
      return paths.flatMap((path) => known.get(path) ?? []);
    },
    async search(paths, text) {
      const found: string[] = [];
      for (let next = 0; next < paths.length; next += SEARCHED_AT_ONCE) {
        const queries = paths
          .slice(next, next + SEARCHED_AT_ONCE)
          .map((path) => ({ queryId: queryId(), path, query: text, maxResults: 1, delivery: 'excerpt' }));
        const results = await task.ask('code_data', { queries });
        found.push(...results.flatMap(({ matches }) => matches[0]?.path ?? []));
      }
      return found;
    },
    async recall(query) {
      const [result] = await task.ask('history_data', { queries: [{ queryId: queryId(), query }] });
      return result?.blocks ?? [];
    },
    async choose(question, options) {
      const [answer] = await task.ask('curation_answers', {
        questions: [
          {
            questionId: 'choice',
            question,
            options: options.map((label, index) => ({ id: String(index), label })),
            customInput: { id: 'other', label: codeWords[request.language].other },
            required: true,
          },
        ],
      });
      return answer?.text || Number(answer?.selectedOptionId ?? 0);
    },
  };
}
