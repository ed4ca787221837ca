import { render, screen } from '@testing-library/react';
import { expect, it } from 'vitest';
import { ConversationStatusBadge, conversationHistoryLabels, conversationStatus } from './conversationStatus';

const hello = { role: 'user', kind: 'text' } as const;
const question = { role: 'assistant', kind: 'choices' } as const;

it.each([
  [[], 'not_started'],
  [[question], 'not_started'],
  [[hello, question], 'awaiting_input'],
  [[hello, { ...question, answeredChoiceId: 'c1' }], 'completed'],
  [[hello], 'completed'],
])('tells where a conversation stands %#', (messages, status) => {
  expect(conversationStatus(messages)).toBe(status);
});

it('has the texts of the conversation list in each language', () => {
  render(<ConversationStatusBadge status="awaiting_input" />);
  expect(screen.getByText('Needs input')).toBeDefined();
  expect(conversationHistoryLabels('en')).toEqual({
    title: 'Conversation History',
    newChat: 'New Chat',
    empty: 'No planning history yet.',
    loading: 'Loading...',
    active: 'Active now',
    delete: 'Delete',
  });
  expect(conversationHistoryLabels('ko').newChat).toBe('새 대화');
});
