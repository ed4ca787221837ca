import { translateKey, useUiText } from '../../../text';
import { Badge, type BadgeProps } from '../../../ui';

export type ConversationStatus = 'not_started' | 'awaiting_input' | 'completed';

interface StatusMessage {
  role: 'user' | 'assistant';
  kind: string;
  answeredChoiceId?: string;
}

/** Where a planning conversation stands: with the user, or at a result. */
export function conversationStatus(messages: readonly StatusMessage[]): ConversationStatus {
  if (!messages.some(({ role }) => role === 'user')) return 'not_started';
  const isAsked = messages.some(({ kind, answeredChoiceId }) => kind === 'choices' && !answeredChoiceId);
  return isAsked ? 'awaiting_input' : 'completed';
}

const CONVERSATION_STATUS_BADGES: Record<ConversationStatus, { text: string; tone: BadgeProps['tone'] }> = {
  not_started: { text: 'Not started', tone: 'neutral' },
  awaiting_input: { text: 'Needs input', tone: 'warning' },
  completed: { text: 'Ready', tone: 'success' },
};

export function ConversationStatusBadge({ status }: { status: ConversationStatus }) {
  const translate = useUiText();
  const { text, tone } = CONVERSATION_STATUS_BADGES[status];
  return <Badge tone={tone}>{translate(text)}</Badge>;
}

/** The texts of the list of planning conversations. */
export function conversationHistoryLabels(language: string) {
  const text = (name: string) => translateKey(`conversationHistory.${name}`, language);
  return {
    title: text('title'),
    newChat: text('newChat'),
    empty: text('empty'),
    loading: text('loading'),
    active: text('active'),
    delete: text('delete'),
  };
}
