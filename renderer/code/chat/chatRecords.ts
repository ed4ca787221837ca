// The records that the code chat writes into its sessions.
import type { PatchChange } from '../../agents/codeAgent/agentPatch';
import type { AgentCurationAnswer } from '../../agents/codeAgent/agentRequests';
import type { AgentAnswer, CurationRequestItem } from '../../agents/codeAgent/responseItems';
import type { AgentOutcome, CurationOutcome } from '../../agents/codeAgent/unifiedAgent';
import { attachmentLabel, isImageFile } from '../../agents/composer/attachments';
import type { ComposerMessage } from '../../agents/composer/buildComposerMessage';
import type { CurationFormAnswer } from '../../agents/messages/CurationPromptForm';
import { turnFailureText } from '../../agents/messages/turnFailureText';
import type {
  AssistantTextMessage,
  ChatMessage,
  CurationAnswer,
  CurationMessage,
  CurationPrompt,
  MessageAttachment,
  StreamingPatch,
  UserMessage,
} from '../../agents/sessions/chatMessage';
import type { ChatSession } from '../../agents/sessions/chatSession';
import { getCurrentLanguage, translateKey, translateUiText } from '../../text';

const TITLE_LENGTH = 42;

export function chatTitleFrom(text: string): string {
  const line = text.replace(/\s+/g, ' ').trim();
  return line.length > TITLE_LENGTH ? `${line.slice(0, TITLE_LENGTH)}…` : line;
}

export const hasNoTitleYet = ({ title }: Pick<ChatSession, 'title'>): boolean =>
  title === 'New chat' || title === translateKey('code.newChatTitle', getCurrentLanguage());

/** null when there is nothing in it. */
export function userMessage(id: string, message: ComposerMessage): UserMessage | null {
  const text = message.displayText.trim();
  const { pendingFiles, references, content } = message;
  if (text === '' && pendingFiles.length + references.length + content.length === 0) return null;
  const attachments: MessageAttachment[] = [
    ...pendingFiles.map((file) => ({
      label: attachmentLabel(file),
      kind: isImageFile(file) ? ('image' as const) : ('file' as const),
    })),
    ...content.flatMap((item) =>
      item.type === 'external_url' ? [{ label: item.label || item.url, kind: item.resourceType }] : [],
    ),
  ];
  return {
    id,
    role: 'user',
    kind: 'text',
    text,
    ...(references.length > 0 && { references }),
    ...(attachments.length > 0 && { attachments }),
  };
}

export const textMessage = (
  id: string,
  text: string,
  turnState?: AssistantTextMessage['turnState'],
): AssistantTextMessage => ({ id, role: 'assistant', kind: 'text', text, ...(turnState && { turnState }) });

const inTheirLanguage = (text: string) => translateUiText(text, getCurrentLanguage());

/** For what has failed before the agent could answer. */
export function failureMessage(
  id: string,
  error: unknown,
  turnState?: AssistantTextMessage['turnState'],
): AssistantTextMessage {
  return textMessage(id, turnFailureText(error), turnState);
}

export const unsentMessage = (id: string): AssistantTextMessage =>
  textMessage(id, inTheirLanguage('The application ended before your message was sent.'), 'failed');

export const unknownMessage = (id: string): AssistantTextMessage =>
  textMessage(
    id,
    inTheirLanguage('It can no longer be said whether your message was answered. It may have cost credits.'),
    'unconfirmed',
  );

/** Before anything was asked of the agent. */
export const stoppedMessage = (id: string): AssistantTextMessage =>
  textMessage(id, inTheirLanguage('Cancelled.'), 'failed');

function answerToMessage(id: string, answer: AgentAnswer, outcomeText: string): ChatMessage {
  const text = answer.displayText || outcomeText;
  const summary = answer.summary.trim() ? { summary: answer.summary } : {};
  if (answer.answerKind !== 'patch' || !answer.patch) return { ...textMessage(id, text), ...summary };
  const changes = answer.patch.changes.map(({ path, operation, unifiedDiff }) => ({
    path,
    operation,
    reason: '',
    unifiedDiff,
  }));
  const { baseGraphVersion, validation } = answer.patch;
  return {
    id,
    role: 'assistant',
    kind: 'patchApproval',
    text,
    ...summary,
    patchSequence: Date.now(),
    changes,
    patch: { baseGraphVersion, changes, validation },
  };
}

function curationPrompt(question: CurationRequestItem['questions'][number]): CurationPrompt {
  const { questionId, options, customInput, required } = question;
  return {
    promptId: questionId,
    question: question.question,
    choices: options,
    allowFreeText: customInput !== undefined,
    allowMultiple: false,
    required,
    ...(customInput && { customInputId: customInput.id, customInputLabel: customInput.label }),
  };
}

function curationMessage(id: string, { text, request, taskId }: CurationOutcome, userQuery: string): ChatMessage {
  const { interactionId, summary, questions } = request;
  return {
    id,
    role: 'assistant',
    kind: 'curation',
    text: text || summary,
    park: {
      parkId: interactionId,
      interactionId,
      userQuery,
      taskId,
      planObjective: summary,
      prompts: questions.map(curationPrompt),
    },
  };
}

const UNCONFIRMED =
  'No answer has come. Your message may have arrived all the same, and cost credits. If an answer comes later, it appears here.';

/** An answer as far as it has come. */
export interface Written {
  text: string;
  patch?: StreamingPatch;
}

/** People have paid for half an answer, too. */
function withWritten({ text, patch }: Written, message: AssistantTextMessage): AssistantTextMessage {
  const changes = patch?.changes.map((change) => fenced(change.text)) ?? [];
  return { ...message, text: [text, ...changes, message.text].filter((part) => part.trim()).join('\n\n') };
}

/** As a block of code, which nothing in the diff can end. */
function fenced(diff: string): string {
  const marks = Math.max(2, ...Array.from(diff.matchAll(/`+/g), ([found]) => found.length)) + 1;
  const fence = '`'.repeat(marks);
  return diff.trim() && `${fence}diff\n${diff.replace(/\n$/, '')}\n${fence}`;
}

/** What a turn leaves in the conversation. */
export function outcomeToMessage(id: string, outcome: AgentOutcome, userQuery: string, written: Written): ChatMessage {
  switch (outcome.status) {
    case 'needs_curation':
      return curationMessage(id, outcome, userQuery);
    case 'completed':
      return answerToMessage(id, outcome.answer, outcome.text);
    case 'unconfirmed':
      return withWritten(written, textMessage(id, inTheirLanguage(UNCONFIRMED), 'unconfirmed'));
    case 'cancelled':
      return withWritten(written, textMessage(id, inTheirLanguage(outcome.text), 'cancelled'));
    case 'error':
      return withWritten(
        written,
        outcome.isUnasked
          ? failureMessage(id, outcome.text, 'failed')
          : textMessage(id, inTheirLanguage(outcome.text), 'failed'),
      );
  }
}

/** The same questions with what people have said to them. */
export function withAnswers(questions: CurationMessage, answers: readonly CurationFormAnswer[]): CurationMessage {
  const given = answers.map(({ prompt_id, selected_ids, free_text }): [string, CurationAnswer] => [
    prompt_id,
    { selectedIds: selected_ids, ...(free_text && { freeText: free_text }) },
  ]);
  return { ...questions, answers: Object.fromEntries(given) };
}

/** As the agent gets them: only what was answered. */
export function agentAnswers({ park, answers = {} }: CurationMessage): AgentCurationAnswer[] {
  return park.prompts.flatMap(({ promptId, customInputId }) => {
    const { selectedIds = [], freeText = '' } = answers[promptId] ?? {};
    const [selectedOptionId] = selectedIds;
    const text = freeText.trim();
    const hasText = text !== '' && customInputId !== undefined;
    if (selectedOptionId === undefined && !hasText) return [];
    return {
      questionId: promptId,
      ...(selectedOptionId !== undefined && { selectedOptionId }),
      ...(hasText && { customInputId, text }),
    };
  });
}

const CUT_OFF = 'The application ended before this change was confirmed. Look whether the file has it.';

/** Marks approved changes that the end of the application interrupted: nobody may take them for made ones. */
export function showCutOffPatches(session: ChatSession): ChatSession {
  const messages = session.messages.map((message, place) => {
    if (message.kind !== 'patchApproval' || !message.patch) return message;
    if (!message.changes.every(({ decision }) => decision)) return message;
    const later = session.messages.slice(place + 1);
    const made = new Set(later.flatMap((each) => (each.kind === 'edits' ? each.edits.map(({ path }) => path) : [])));
    const isCutOff = ({ path, decision }: PatchChange) =>
      decision === 'approved' && !made.has(path.trim().replaceAll('\\', '/'));
    if (!message.changes.some(isCutOff)) return message;
    const changes = message.changes.map((change) =>
      isCutOff(change) ? { ...change, decision: 'conflict' as const, reason: inTheirLanguage(CUT_OFF) } : change,
    );
    return { ...message, changes };
  });
  return { ...session, messages };
}

const ONBOARDING_QUESTION = 'What should we build first?';

/** Older chats begin with this question. */
export const dropOnboardingChoices = (session: ChatSession): ChatSession => ({
  ...session,
  messages: session.messages.filter(({ kind, text }) => !(kind === 'choices' && text === ONBOARDING_QUESTION)),
});
