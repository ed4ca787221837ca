/*
 * Tests the drawn conversation from the outside, by roles, labels and text, and checks which
 * callback gets which arguments. `show` draws one message with the given actions; tests about what
 * comes next rerender the same tree, so that state kept between renders counts too. The order of
 * the rerenders matters there: the news depends on what stood there when the agent began, and the
 * form on answers given earlier.
 */
import { render, screen, within } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { expect, it, vi } from 'vitest';
import type { ChatFile, ChatMessage, CurationMessage, PatchApprovalMessage } from '../sessions/chatMessage';
import { AgentNews } from './AgentNews';
import { ChatMessageList } from './ChatMessageList';

/**
 * Spread into the messages below, so they share the id m1 unless they set their own.
 */
const assistant = { id: 'm1', role: 'assistant', text: '' } as const;
const press = (name: string | RegExp) => userEvent.click(screen.getByRole('button', { name }));
const show = (message: ChatMessage, actions: Omit<Parameters<typeof ChatMessageList>[0], 'messages'> = {}) =>
  render(<ChatMessageList messages={[message]} {...actions} />);

it('shows what went with a message, also without a text', () => {
  const attachments = [{ label: 'storm.png' }];
  const references = [{ path: 'src/a.gd', startLine: 3, endLine: 9, label: 'a.gd' }];
  const { container } = show({ id: 'u', role: 'user', kind: 'text', text: '', attachments, references });
  // The two chips run together because textContent puts nothing between elements.
  expect(container.textContent).toBe('@src/a.gd · L3–L9storm.png');
  // An empty text must not leave an empty bubble beside the chips.
  expect(container.querySelector('.quorvel-said')).toBeNull();
});

it('says who speaks', () => {
  const question: ChatMessage = { id: 'u', role: 'user', kind: 'text', text: 'Why?' };
  render(<ChatMessageList messages={[question, { ...assistant, kind: 'text', text: 'Storms.' }]} />);
  expect(screen.getByRole('article', { name: 'You' }).textContent).toBe('Why?');
  expect(screen.getByRole('article', { name: 'Agent' }).textContent).toBe('Storms.');
});

it('says once what has come of a turn', () => {
  const news = (busy: boolean, ...messages: ChatMessage[]) => <AgentNews busy={busy} messages={messages} />;
  const answer: ChatMessage = { ...assistant, kind: 'text', text: 'Islands.' };
  const { rerender } = render(news(false, answer));
  const told = () => screen.getByRole('status').textContent;
  expect(told()).toBe('');
  for (const [last, text] of [
    [{ ...answer }, 'The agent has answered.'],
    [{ ...answer, turnState: 'failed' }, 'The agent could not answer.'],
    [{ ...assistant, kind: 'choices', choices: [] }, 'The agent has a question.'],
    [{ ...assistant, kind: 'edits', edits: [] }, 'The changes were applied.'],
    [{ ...assistant, kind: 'patchApproval', changes: [{ reason: 'Full.' }] }, 'The changes could not be applied.'],
  ] as const) {
    // Going busy clears the old news and records the messages that stand there; going idle
    // compares the new ones with that record. The copy in the first case is news although it
    // equals `answer`, since the comparison is by object.
    rerender(news(true, answer));
    expect(told()).toBe('');
    rerender(news(false, answer, last as ChatMessage));
    expect(told()).toBe(text);
  }
  // Here a message is replaced by one of the same id. If a text stood there before, the proposal
  // is new and reads as an answer; if a proposal stood there, an approval was taken back and
  // nothing is said.
  const patch: ChatMessage = { ...assistant, kind: 'patchApproval', patchSequence: 1, changes: [] };
  for (const [before, text] of [
    [answer, 'The agent has answered.'],
    // An approval that was taken back.
    [patch, ''],
  ] as const) {
    rerender(news(true, before));
    rerender(news(false, { ...patch }));
    expect(told()).toBe(text);
  }
  // A change that was proposed before others were made.
  const edits: ChatMessage = { ...assistant, id: 'm2', kind: 'edits', edits: [] };
  // `edits` is the same object in both renders, so the search from the end passes over it and
  // stops at the changed patch.
  rerender(news(true, patch, edits));
  rerender(news(false, { ...patch, changes: [{ reason: 'Full.' }] } as ChatMessage, edits));
  expect(told()).toBe('The changes could not be applied.');
});

it('answers every question of a form, in the user’s own words too', async () => {
  const choice = (id: string) => ({ id, label: id.toUpperCase() });
  const prompt = { allowFreeText: false, allowMultiple: false, required: true };
  const questions: CurationMessage = {
    ...assistant,
    kind: 'curation',
    park: {
      parkId: 'p',
      userQuery: '',
      prompts: [
        {
          ...prompt,
          promptId: 'danger',
          question: 'Danger?',
          choices: [choice('a'), choice('b')],
          allowMultiple: true,
        },
        { ...prompt, promptId: 'cost', question: 'Cost?', choices: [], customInputId: 'own' },
        { ...prompt, promptId: 'more', question: 'More?', choices: [choice('c')], required: false, customInputId: 'x' },
      ],
    },
  };
  const onCurationSubmit = vi.fn();
  const { rerender } = show(questions, { onCurationSubmit });
  const next = () => screen.getByRole<HTMLButtonElement>('button', { name: 'Continue' });
  await press('B');
  await press('A');
  await userEvent.type(screen.getByRole('textbox'), '  ');
  // Blanks are no answer to a required question, so the button stays disabled.
  expect(next().disabled).toBe(true);
  await userEvent.type(screen.getByRole('textbox'), 'A good name ');
  await userEvent.click(next());
  // Choices come in the order of the clicks, B before A, and the blanks around the text are gone.
  // The optional question is sent too, empty and without its custom input id.
  expect(onCurationSubmit).toHaveBeenCalledExactlyOnceWith('m1', [
    { prompt_id: 'danger', selected_ids: ['b', 'a'], selected_labels: ['B', 'A'], free_text: '' },
    { prompt_id: 'cost', selected_ids: [], selected_labels: [], free_text: 'A good name', custom_input_id: 'own' },
    { prompt_id: 'more', selected_ids: [], selected_labels: [], free_text: '' },
  ]);

  // Something else was said, and the agent has taken it.
  const said: ChatMessage = { id: 'u', role: 'user', kind: 'text', text: 'Never mind', workChannelMessageId: 41 };
  // The number 41 matters: the list closes questions above a user message only if that message has
  // a `workChannelMessageId`.
  rerender(<ChatMessageList messages={[questions, said]} onCurationSubmit={onCurationSubmit} />);
  expect(next().disabled).toBe(true);

  const answers = { danger: { selectedIds: ['b'] }, cost: { selectedIds: [], freeText: 'Time' } };
  rerender(<ChatMessageList messages={[{ ...questions, answers }]} />);
  expect(screen.queryByRole('button', { name: 'Continue' })).toBeNull();
  expect(screen.getByText('Time')).toBeDefined();
  // The service has not taken the answers: they can be sent again, once the conversation is read.
  rerender(<ChatMessageList messages={[questions]} />);
  expect(next().disabled).toBe(true);
  rerender(<ChatMessageList messages={[questions]} onCurationSubmit={onCurationSubmit} />);
  // Nothing was typed again, so the form still holds its answers to the required questions.
  expect(next().disabled).toBe(false);
});

/**
 * Counts as +2 -1: the lines with --- and +++ are the file header.
 */
const DIFF = '--- a/rope.gd\n+++ b/rope.gd\n@@ -1,2 +1,3 @@\n-old\n+new\n+newer\n same';

it('has each change of a patch decided on its own', async () => {
  const change = { path: 'rope.gd', operation: 'update', reason: '' } as const;
  const patch = {
    baseGraphVersion: 1,
    validation: [],
    changes: [
      { ...change, unifiedDiff: DIFF },
      { ...change, unifiedDiff: DIFF },
    ],
  };
  // The changes of the patch belong to these by position: new.gd shows a diff though both entries
  // of the patch name rope.gd.
  const message: PatchApprovalMessage = {
    ...assistant,
    kind: 'patchApproval',
    patchSequence: 1,
    changes: [
      { ...change, decision: 'conflict' },
      { ...change, path: 'new.gd' },
    ],
    patch,
  };
  const onPatchChangeDecision = vi.fn();
  const onReviewPatch = vi.fn();
  const { rerender } = show(message, { onPatchChangeDecision, onReviewPatch });
  const [decided, open] = screen.getAllByRole('listitem') as [HTMLElement, HTMLElement];
  expect(decided.textContent).toContain('Conflict');
  expect(within(decided).queryByRole('button', { name: /Approve/ })).toBeNull();
  expect(open.textContent).toContain('+2 -1');
  await press('Reject new.gd');
  // Sought within the item, as this button's name doesn't tell which file it is for.
  await userEvent.click(within(open).getByRole('button', { name: 'Compare changes' }));
  expect(onPatchChangeDecision).toHaveBeenCalledExactlyOnceWith('m1', 1, false);
  expect(onReviewPatch).toHaveBeenCalledExactlyOnceWith('m1', 1);
  await press('Show changes for new.gd');
  expect(open.textContent).toContain('+newer');
  await press('Hide changes for new.gd');
  expect(open.textContent).not.toContain('+newer');

  const onPatchDecision = vi.fn();
  // Without the patch one button decides for the whole message, so no index is passed.
  rerender(<ChatMessageList messages={[{ ...message, patch: undefined }]} onPatchDecision={onPatchDecision} />);
  await press('Approve');
  expect(onPatchDecision).toHaveBeenCalledExactlyOnceWith('m1', true);
});

it('tells on its card that a file could not be saved, until the next try', async () => {
  const file: ChatFile = {
    id: 'f',
    name: 'Plan.md',
    kind: 'document',
    sizeLabel: '3 KB',
    sizeBytes: 0,
    content: '',
    mime: '',
  };
  const onDownloadFile = vi.fn(async (_: ChatFile) => {});
  onDownloadFile.mockRejectedValueOnce(new Error('full'));
  const { container } = show({ ...assistant, kind: 'files', files: [file] }, { onDownloadFile });
  // Zero bytes are a known size, so the label of 3 KB isn't used.
  expect(container.textContent).toContain('0 B');
  await press('Download');
  expect(screen.getByRole('alert').textContent).toBe('Could not load or update the document.');
  await press('Download');
  expect(screen.queryByRole('alert')).toBeNull();
  expect(onDownloadFile).toHaveBeenLastCalledWith(file);
});

it('draws only the messages that have changed, and calls the latest actions', () => {
  const onChoose = vi.fn();
  const draw = vi.fn(() => 'Which?');
  const choices: ChatMessage = { ...assistant, kind: 'choices', choices: [{ id: 'a', label: 'A' }] };
  // A getter counts how often the text is read, which happens when the message is drawn.
  Object.defineProperty(choices, 'text', { get: draw });
  const answer = (text: string): ChatMessage => ({ ...assistant, id: 'm2', kind: 'text', text });
  const list = (text: string) => (
    <ChatMessageList messages={[choices, answer(text)]} streaming onChoose={(...chosen) => onChoose(text, ...chosen)} />
  );
  const { rerender } = render(list('One'));
  // Taken as a start value, since one drawing may read the text more than once.
  const drawn = draw.mock.calls.length;
  rerender(list('One two'));
  expect(draw).toHaveBeenCalledTimes(drawn);
  screen.getByRole('button', { name: 'A' }).click();
  // The message wasn't drawn again, yet the click reaches the handler of the second render.
  expect(onChoose).toHaveBeenCalledExactlyOnceWith('One two', 'm1', 'a');
});
