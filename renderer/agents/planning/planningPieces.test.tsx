import { render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { describe, expect, it, vi } from 'vitest';
import { ConversationStatusBadge, conversationHistoryLabels, conversationStatus } from './conversationStatus';
import { SaveDestinationDialog } from './SaveDestinationDialog';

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

describe('SaveDestinationDialog', () => {
  const renderDialog = (given: Partial<Parameters<typeof SaveDestinationDialog>[0]> = {}) => {
    const onConfirm = vi.fn();
    const dialog = (open: boolean) => (
      <SaveDestinationDialog
        open={open}
        onClose={() => {}}
        title="Download document"
        fileName="Plan.md"
        pluginWorkspaceAvailable
        busy={false}
        onBrowse={async () => '/exports'}
        onConfirm={onConfirm}
        {...given}
      />
    );
    const { rerender } = render(dialog(true));
    return { onConfirm, setOpen: (open: boolean) => rerender(dialog(open)) };
  };
  const radio = (name: RegExp) => screen.getByRole<HTMLInputElement>('radio', { name });
  const press = (name: string) => userEvent.click(screen.getByRole('button', { name }));

  it('saves into the project, or into the folder that was picked', async () => {
    const { onConfirm, setOpen } = renderDialog({ formats: ['md', 'txt'] });
    await press('Save');
    expect(onConfirm).toHaveBeenLastCalledWith({ destination: { kind: 'plugin' }, format: 'md' });

    await userEvent.click(radio(/Choose folder/));
    await press('Browse…');
    await press('Save');
    const destination = { kind: 'custom', dir: '/exports' };
    expect(onConfirm).toHaveBeenLastCalledWith({ destination, format: 'md' });

    setOpen(false);
    setOpen(true);
    expect(radio(/This WorkChannel folder/).checked).toBe(true);
  });

  it('wants a folder for a project without one', async () => {
    const onBrowse = vi.fn(async (): Promise<string | null> => null);
    const { onConfirm } = renderDialog({ pluginWorkspaceAvailable: false, onBrowse });
    expect(radio(/only/).disabled).toBe(true);
    expect(radio(/Choose folder/).checked).toBe(true);
    await press('Browse…');
    await press('Save');
    expect(onConfirm).not.toHaveBeenCalled();

    onBrowse.mockResolvedValue('/exports');
    await press('Browse…');
    await press('Save');
    expect(onConfirm).toHaveBeenCalledOnce();
  });
});
