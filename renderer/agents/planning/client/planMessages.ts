// Turns what the planning agent sends into messages of the conversation.

import { asFields, type Fields, listOf, readEach, textOf } from '../../codeAgent/fields';
import type { ChatChoice, ChatMessage, CurationMessage, CurationPrompt } from '../../sessions/chatMessage';
import { planText } from './planTexts';

/**
 * Starts at zero with each load of the module, so the number alone would repeat in the next run.
 */
let messages = 0;

/** Unique over all runs of the application: conversations keep their messages by these ids. */
function nextHttpAgentMessageId(): string {
  messages += 1;
  // The time tells runs apart, the counter tells apart messages made within the same millisecond.
  return `http_agent_${Date.now().toString(36)}_${messages}`;
}

export function answerMessage(text: string, workChannelMessageId: number): ChatMessage {
  return { id: nextHttpAgentMessageId(), role: 'assistant', kind: 'text', text, workChannelMessageId };
}

/** null when there is no question that anybody could answer. */
export function parseCurationRequest(
  value: unknown,
  interactionId: string,
  workChannelMessageId: number,
): CurationMessage | null {
  const data = asFields(value);
  const prompts = readEach(data && listOf(data, 'questions'), parsePrompt);
  // A request whose prompts all turn out unusable counts as no request at all, so callers need to
  // handle null.
  if (!data || prompts.length === 0) return null;
  const planObjective = textOf(data, 'plan_objective');
  // A fresh id on each call, even for the same questions. Whoever reads them from the history has
  // to put a stable id in its place, as toQuestions does.
  return {
    id: nextHttpAgentMessageId(),
    role: 'assistant',
    kind: 'curation',
    text: textOf(data, 'text') ?? planText('몇 가지를 확인해 주세요.'),
    workChannelMessageId,
    park: { parkId: interactionId, interactionId, userQuery: '', prompts, ...(planObjective && { planObjective }) },
  };
}

function parsePrompt(fields: Fields): CurationPrompt | null {
  const promptId = textOf(fields, 'question_id', 'questionId');
  const question = textOf(fields, 'question', 'text');
  // An answer refers to its question by id, so a prompt without one is as useless as a prompt
  // without wording.
  if (!promptId || !question) return null;
  // Fields can come in snake case or camel case; where both are there, snake case wins.
  const custom = asFields(fields.custom_input) ?? asFields(fields.customInput);
  const customInputId = custom && textOf(custom, 'id');
  const customInputLabel = custom && textOf(custom, 'label');
  // Free text is allowed when the prompt says so or, if it says nothing, when it describes a
  // custom input. An explicit false holds even then, since ?? passes over null and undefined only.
  // A prompt is required unless it says exactly false.
  return {
    promptId,
    question,
    choices: readEach(listOf(fields, 'options'), (option): ChatChoice | null => {
      const [id, label] = [textOf(option, 'id', 'option_id'), textOf(option, 'label', 'text')];
      // A choice needs both an id to send back and a label to show.
      return id && label ? { id, label } : null;
    }),
    allowFreeText: Boolean(fields.allow_free_text ?? fields.allowFreeText ?? custom),
    allowMultiple: Boolean(fields.allow_multiple ?? fields.allowMultiple),
    required: fields.required !== false,
    ...(customInputId && { customInputId }),
    ...(customInputLabel && { customInputLabel }),
  };
}
