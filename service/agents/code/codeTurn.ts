// One turn of the code agent: reads the request, lets the agent work, and delivers the answer piece by piece.
import { randomUUID } from 'node:crypto';
import type { Language } from '../../language';
import type { Account } from '../../records';
import { payForWords } from '../credits';
import { languageOfText } from '../languageOfText';
import { textOf, type Uploads } from '../uploads';
import { answerRequest } from './codeAgent';
import type { CodeTask } from './codeTasks';
import { codeTools } from './codeTools';
import { codeWords } from './codeWords';
import type { CodeRequest, PatchChange } from './codeWork';
import { engineOf } from './newScript';
import type { Start } from './requests';

const THINKING_MS = 600;

const pluginKeys = {
  gdscript: 'GODOT_VIBE_CODING_AGENT',
  godotSharp: 'GODOT_VIBE_CODING_AGENT',
  unity: 'UNITY_VIBE_CODING_AGENT',
  lua: 'LUA_VIBE_CODING_AGENT',
};

/** Refuses files that nobody has uploaded. */
export function readRequest({ context, userInput }: Start, uploads: Uploads, otherwise: Language): CodeRequest {
  const { codeGraph, recentMessages } = context;
  const { content } = userInput;
  const text = content.flatMap((item) => (item.type === 'text' ? item.text : [])).join('\n');
  const attachments = content.flatMap((item) =>
    item.type === 'attachment' ? { path: item.label, text: textOf(uploads.get(item.attachmentId)) } : [],
  );
  return {
    text,
    language: languageOfText(text, otherwise),
    graph: codeGraph,
    selections: content.flatMap((item) => (item.type === 'code_reference' ? item : [])),
    // Whole files of the project come as attachments that are named after them.
    files: attachments.flatMap((file) =>
      file.text !== undefined && codeGraph.file_index.includes(file.path) ? { path: file.path, text: file.text } : [],
    ),
    recent: recentMessages,
  };
}

const asText = (changes: PatchChange[]) =>
  changes.map(({ unifiedDiff }) => `\`\`\`diff\n${unifiedDiff.trimEnd()}\n\`\`\``).join('\n\n');

export async function playTurn(
  task: CodeTask,
  account: Account,
  { mode, model }: Start,
  request: CodeRequest,
  uploads: Uploads,
): Promise<void> {
  await task.tell('started');
  await task.pause(THINKING_MS);
  const tools = codeTools(task, request, (id) => textOf(uploads.get(id)));
  const { text, summary, changes } = await answerRequest(request, tools);
  const onlyTalks = mode === 'ask' && changes.length > 0;
  const displayText = onlyTalks ? `${codeWords[request.language].askMode}\n\n${asText(changes)}` : text;
  const proposed = onlyTalks ? [] : changes;

  await task.say(displayText);
  for (const [change_index, { unifiedDiff }] of proposed.entries()) {
    for (const unified_diff_delta of unifiedDiff.match(/[^\n]*\n|[^\n]+$/g) ?? []) {
      await task.tell('delta', { delta_type: 'patch', patch_event: 'diff_delta', change_index, unified_diff_delta });
      await task.pause(THINKING_MS / 20);
    }
  }
  const responseId = `response_${randomUUID()}`;
  const patch = {
    baseGraphVersion: request.graph.graphVersion,
    changes: proposed,
    validation: proposed.map(({ path }) => ({ kind: 'syntax', target: path })),
  };
  const item = {
    responseType: 'answer',
    responseId,
    answerKind: proposed.length > 0 ? 'patch' : 'text',
    nextAction: proposed.length > 0 ? 'review_patch' : 'complete',
    data: { displayText, summary, ...(proposed.length > 0 && { patch }) },
  };
  await task.tellItem(item);
  const written = [displayText, ...proposed.map(({ unifiedDiff }) => unifiedDiff)].join(' ');
  const credits = task.fails ? 0 : payForWords(account, pluginKeys[engineOf(request.graph)], written);
  await task.end({ openai_response_id: responseId, model, deducted_credit: String(credits) });
}
