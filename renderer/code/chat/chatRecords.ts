// The records that the code chat writes into its sessions.
import type { PatchChange, PatchDelta } from '../../agents/codeAgent/agentPatch';
import type { AgentAnswer, CurationRequestItem } from '../../agents/codeAgent/responseItems';
import type { AgentOutcome, CurationOutcome } from '../../agents/codeAgent/unifiedAgent';
import { attachmentLabel, isImageFile } from '../../agents/composer/attachments';
import type { ComposerMessage } from '../../agents/composer/buildComposerMessage';
import type {
  AssistantTextMessage,
  ChatMessage,
  CurationPrompt,
  MessageAttachment,
  StreamingPatch,
  UserMessage,
} from '../../agents/sessions/chatMessage';
import type { ChatSession } from '../../agents/sessions/chatSession';
import { getCurrentLanguage, translateKey } from '../../text';
import { patchesUnderWay } from './patchesUnderWay';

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

export function failureMessage(id: string, error: unknown, turnState?: 'failed'): AssistantTextMessage {
  const reason = error instanceof Error ? `: ${error.message}` : '.';
  return textMessage(id, `Something went wrong with this turn${reason}`, turnState);
}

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

/** What a turn leaves in the conversation. */
export function outcomeToMessage(id: string, outcome: AgentOutcome, userQuery: string): ChatMessage {
  switch (outcome.status) {
    case 'needs_curation':
      return curationMessage(id, outcome, userQuery);
    case 'completed':
      return answerToMessage(id, outcome.answer, outcome.text);
    case 'cancelled':
      return textMessage(id, outcome.text, 'cancelled');
    case 'error':
      return textMessage(id, outcome.text, 'failed');
  }
}

export function mergePatchDelta(patch: StreamingPatch | undefined, delta: PatchDelta): StreamingPatch {
  const { changeIndex, unifiedDiffDelta } = delta;
  const changes = patch?.changes ?? [];
  const known = changes.find((change) => change.changeIndex === changeIndex)?.text ?? '';
  return {
    changes: [
      ...changes.filter((change) => change.changeIndex !== changeIndex),
      { changeIndex, text: known + unifiedDiffDelta },
    ].sort((a, b) => a.changeIndex - b.changeIndex),
  };
}

const CUT_OFF = 'The application ended before this change was confirmed. Look whether the file has it.';

/** Nobody may take approved changes for made ones when the application ended while it made them. */
export function showCutOffPatches(session: ChatSession): ChatSession {
  const messages = session.messages.map((message, place) => {
    if (message.kind !== 'patchApproval' || !message.patch || patchesUnderWay.has(message.id)) return message;
    if (!message.changes.every(({ decision }) => decision)) return message;
    const later = session.messages.slice(place + 1);
    const made = new Set(later.flatMap((each) => (each.kind === 'edits' ? each.edits.map(({ path }) => path) : [])));
    const isCutOff = ({ path, decision }: PatchChange) =>
      decision === 'approved' && !made.has(path.trim().replaceAll('\\', '/'));
    if (!message.changes.some(isCutOff)) return message;
    const changes = message.changes.map((change) =>
      isCutOff(change) ? { ...change, decision: 'conflict' as const, reason: CUT_OFF } : change,
    );
    return { ...message, changes };
  });
  return { ...session, messages };
}

const ONBOARDING_QUESTION = 'What should we build first?';

/** Earlier versions began every chat with a question. */
export const dropOnboardingChoices = (session: ChatSession): ChatSession => ({
  ...session,
  messages: session.messages.filter(({ kind, text }) => !(kind === 'choices' && text === ONBOARDING_QUESTION)),
});
