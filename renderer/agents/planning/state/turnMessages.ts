// What a turn changes in the messages of its conversation.
import { attachmentLabel, isImageFile } from '../../composer/attachments';
import type { CurationFormAnswer } from '../../messages/CurationPromptForm';
import type { AssistantTextMessage, ChatMessage, CurationMessage, UserMessage } from '../../sessions/chatMessage';
import { plain } from './copiesOf';

export function userMessage(id: string, text: string, files: readonly File[]): UserMessage {
  const attachments = files.map((file) => ({
    label: attachmentLabel(file),
    kind: isImageFile(file) ? ('image' as const) : ('file' as const),
  }));
  return { id, role: 'user', kind: 'text', text, ...(attachments.length > 0 && { attachments }) };
}

/** With a number it is the same message as the service's copy. */
export function agentMessage(id: string, text: string, workChannelMessageId?: number): AssistantTextMessage {
  return {
    id,
    role: 'assistant',
    kind: 'text',
    text,
    ...(workChannelMessageId !== undefined && { workChannelMessageId }),
  };
}

/** The service's number of a message that it has taken. */
export function withTurnId(
  messages: readonly ChatMessage[],
  messageId: string,
  turnId: number | undefined,
): ChatMessage[] {
  return messages.map((message) =>
    message.id === messageId && turnId !== undefined ? { ...message, workChannelMessageId: turnId } : message,
  );
}

export const answerText = ({ free_text, selected_labels }: CurationFormAnswer): string =>
  free_text || selected_labels.join(', ');

export const withAnswers = (questions: CurationMessage, answers: readonly CurationFormAnswer[]): CurationMessage => ({
  ...questions,
  answers: Object.fromEntries(
    answers.map(({ prompt_id, selected_ids, free_text }) => [
      prompt_id,
      { selectedIds: selected_ids, ...(free_text && { freeText: free_text }) },
    ]),
  ),
});

/** Without what was said, and with the questions as they were before it. */
export function takenBack(
  messages: readonly ChatMessage[],
  messageId: string,
  questionsId: string | undefined,
): ChatMessage[] {
  return messages.flatMap((message) => {
    if (message.id === messageId) return [];
    if (message.id !== questionsId || message.kind !== 'curation') return message;
    const { answers: _, ...open } = message;
    return open;
  });
}

/** Those that aren't there yet, neither themselves nor as the service's copies. */
export function missingIn(messages: readonly ChatMessage[], added: readonly ChatMessage[]): ChatMessage[] {
  const isSame = (one: ChatMessage, other: ChatMessage) =>
    one.id === other.id ||
    (one.kind === 'curation' && other.kind === 'curation' && one.park.parkId === other.park.parkId) ||
    (one.kind === 'text' &&
      one.kind === other.kind &&
      one.role === other.role &&
      one.workChannelMessageId !== undefined &&
      one.workChannelMessageId === other.workChannelMessageId &&
      // What is added may have been half written. A turn can have other texts beside it.
      plain(one.text).startsWith(plain(other.text)));
  return added.filter((message) => !messages.some((known) => isSame(known, message)));
}
