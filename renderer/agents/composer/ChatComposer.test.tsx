import { act, createEvent, fireEvent, render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { expect, it, vi } from 'vitest';
import { SessionStore } from '../../core/sessionStore';
import { gate } from '../../core/testing/gate';
import type { ComposerMessage } from './buildComposerMessage';
import { ChatComposer } from './ChatComposer';
import { CODE_REFERENCE_MIME } from './codeReferences';
import { contentAsText } from './contentItems';
import { giveBack } from './keptDrafts';

const text = () => screen.getByRole<HTMLTextAreaElement>('textbox');
const chips = () =>
  screen.queryAllByRole('button', { name: /^Remove / }).map(({ ariaLabel }) => ariaLabel?.replace('Remove ', ''));
const sendButton = () => screen.getByRole<HTMLButtonElement>('button', { name: 'Send' });

function renderComposer(props: Partial<Parameters<typeof ChatComposer>[0]> = {}) {
  const onSendInput = vi.fn((_: ComposerMessage): unknown => undefined);
  const { rerender } = render(<ChatComposer busy={false} onSendInput={onSendInput} {...props} />);
  return { onSendInput, change: (more: typeof props) => rerender(<ChatComposer busy={false} {...props} {...more} />) };
}

function paste(data: Record<string, string>, files: File[] = []): boolean {
  const clipboardData = {
    getData: (type: string) => data[type] ?? '',
    files,
    items: files.map((file) => ({ kind: 'file', getAsFile: () => file })),
  };
  const event = createEvent.paste(text(), { clipboardData });
  fireEvent(text(), event);
  return event.defaultPrevented;
}

it('leaves Enter to the input method while it composes a syllable', async () => {
  const { onSendInput } = renderComposer();
  await userEvent.type(text(), '하늘 섬');
  fireEvent.keyDown(text(), { key: 'Enter', isComposing: true });
  fireEvent.keyDown(text(), { key: 'Process', keyCode: 229 });
  expect(onSendInput).not.toHaveBeenCalled();
  await userEvent.keyboard('{Shift>}{Enter}{/Shift}{Enter}');
  expect(onSendInput).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ displayText: '하늘 섬' }));
  expect(text().value).toBe('');
});

it('turns a mention into a chip, by Enter, Tab or a click, and never sends meanwhile', async () => {
  const resolveCodeReference = vi.fn(async ({ path }: { path: string }) => ({
    type: 'code_reference' as const,
    path,
    startLine: 1,
    endLine: 1,
    content: 'x',
    label: path,
  }));
  const referenceCandidates = ['src/hero.gd', 'src/island.gd', 'README.md'].map((path) => ({ path }));
  const { onSendInput } = renderComposer({ referenceCandidates, resolveCodeReference });
  const offered = () => screen.queryAllByRole('option').map(({ textContent }) => textContent);

  await userEvent.type(text(), 'mail me@src');
  expect(offered()).toEqual([]);
  await userEvent.type(text(), ' Look at @');
  expect(offered()).toEqual(['@src/hero.gd', '@src/island.gd', '@README.md']);
  await userEvent.type(text(), 'SRC/');
  await userEvent.keyboard('{ArrowDown}{Enter}');
  expect(chips()).toEqual(['@src/island.gd']);
  expect(text().value).toBe('mail me@src Look at ');
  await userEvent.type(text(), '@');
  await userEvent.keyboard('{ArrowUp}{Tab}');
  await userEvent.type(text(), '@s');
  await userEvent.click(screen.getByRole('option', { name: '@src/hero.gd' }));
  expect(chips()).toEqual(['@src/island.gd', '@README.md', '@src/hero.gd']);

  await userEvent.type(text(), '@');
  await userEvent.keyboard('{Escape}');
  expect(offered()).toEqual([]);
  expect(onSendInput).not.toHaveBeenCalled();
  await userEvent.keyboard('{Enter}');
  expect(onSendInput.mock.lastCall?.[0].references.map(({ path }) => path)).toEqual([
    'src/island.gd',
    'README.md',
    'src/hero.gd',
  ]);
});

it('offers files by what people type, also when their names come from a Mac', async () => {
  renderComposer({ referenceCandidates: [{ path: '하늘/섬.gd'.normalize('NFD') }] });
  await userEvent.type(text(), '@하늘/섬');
  expect(screen.getAllByRole('option')).toHaveLength(1);
});

it('lifts links out of the text, and takes pictures and code from the clipboard', async () => {
  renderComposer();
  await userEvent.type(text(), 'See https://a.kr/harbor.png');
  expect(chips()).toEqual([]);
  await userEvent.type(text(), ' now');
  expect([text().value, text().selectionStart]).toEqual(['See  now', 8]);

  const picture = new File(['x'], 'wave.png', { type: 'image/png' });
  text().setSelectionRange(3, 4);
  expect(paste({ 'text/plain': ' https://a.kr/one and https://a.kr/two.png!' }, [picture])).toBe(true);
  expect(chips()).toEqual(['harbor.png', 'one', 'two.png']);
  expect(text().value).toBe('See  and ! now');
  expect(paste({ 'text/plain': 'only words' })).toBe(false);

  paste({}, [picture]);
  const reference = { version: 1, path: 'src\\hero.gd', startLine: 3, endLine: 9, content: 'x' };
  paste({ [CODE_REFERENCE_MIME]: JSON.stringify(reference), 'text/plain': 'x' });
  expect(chips()).toEqual(['@src/hero.gd · L3–L9', 'wave.png', 'harbor.png', 'one', 'two.png']);
  expect(text().value).toBe('See  and ! now');
});

it('pastes the words of a spreadsheet, and not the picture that comes with them', () => {
  renderComposer();
  const picture = new File(['x'], 'image.png', { type: 'image/png' });
  const cells = '<meta charset="utf-8"><table><tr><td>Sword</td><td>12</td></tr></table>';
  expect(paste({ 'text/plain': 'Sword\t12', 'text/html': cells }, [picture])).toBe(false);
  expect(chips()).toEqual([]);
  paste({ 'text/plain': 'Wave', 'text/html': '<img src="https://a.kr/wave.png" alt="Wave">' }, [picture]);
  expect(chips()).toEqual(['image.png']);
});

it('leaves links where they are for an agent that takes a text alone', async () => {
  const { onSendInput } = renderComposer({ keepsLinks: true });
  const written = 'Level 1 like https://a.kr/one, level 2\nlike https://a.kr/two.png !';
  await userEvent.type(text(), written.replace('\n', '{Shift>}{Enter}{/Shift}'));
  expect(paste({ 'text/plain': 'https://a.kr/three' })).toBe(false);
  expect([text().value, chips()]).toEqual([written, []]);
  await userEvent.keyboard('{Enter}');
  expect(contentAsText(onSendInput.mock.lastCall![0].content)).toBe(written);
});

it('lets people write on after they have pressed "Send"', async () => {
  const { onSendInput } = renderComposer();
  await userEvent.type(text(), 'Islands');
  sendButton().focus();
  await userEvent.keyboard('{Enter}More');
  expect(onSendInput).toHaveBeenCalledOnce();
  expect(text().value).toBe('More');
});

it('sends once at a time, and keeps everything when the message cannot be built', async () => {
  const pending = gate();
  const onSendInput = vi.fn((_: ComposerMessage): unknown => pending.passed);
  const references = [{ path: 'gone.gd' }];
  const { change } = renderComposer({ onSendInput, pendingCodeReferences: references });
  await userEvent.type(text(), 'Hello{Enter}');
  expect((await screen.findByRole('alert')).textContent).toBe('Could not resolve @gone.gd.');
  expect([text().value, chips()]).toEqual(['Hello', ['@gone.gd']]);

  change({ pendingCodeReferences: [] });
  await userEvent.type(text(), '{Enter}{Enter}');
  expect(text().value).toBe('');
  await userEvent.type(text(), 'More{Enter}');
  expect(onSendInput).toHaveBeenCalledOnce();
  expect(sendButton().disabled).toBe(true);
  await act(async () => pending.open());
  expect(sendButton().disabled).toBe(false);
  expect(text().value).toBe('More');
});

it('takes ten files, and a file alone is something to say', async () => {
  const { onSendInput } = renderComposer();
  expect(sendButton().disabled).toBe(true);
  const files = Array.from({ length: 11 }, (_, index) => new File(['x'], `${index}.txt`));
  await userEvent.upload(document.querySelector('input')!, files);
  expect(screen.getByRole('alert').textContent).toBe('You can attach up to 10 files.');
  await userEvent.click(screen.getByRole('button', { name: 'Remove 0.txt' }));
  await userEvent.click(sendButton());
  expect(onSendInput.mock.lastCall?.[0]).toMatchObject({ content: [], pendingFiles: files.slice(1, 10) });
  expect(onSendInput.mock.lastCall?.[0].displayText).toMatch(/^1\.txt, .*9\.txt$/);
  expect(chips()).toEqual([]);
});

it('puts a requested draft in place of the text, as often as it is asked', async () => {
  const { change } = renderComposer({ draftRequest: { id: 1, text: 'Once more' } });
  expect([text().value, document.activeElement]).toEqual(['Once more', text()]);
  await userEvent.type(text(), ', with feeling');
  change({ draftRequest: { id: 2, text: 'Once more' } });
  expect([text().value, text().selectionStart]).toEqual(['Once more', 9]);
});

it('takes back what could not be sent, unless something has been written since', async () => {
  renderComposer({ conversation: 'c' });
  const files = [new File(['x'], 'wave.png', { type: 'image/png' })];
  act(() => expect(giveBack('c', { text: 'Like this', files })).toBe(true));
  expect([text().value, chips()]).toEqual(['Like this', ['wave.png']]);
  act(() => expect(giveBack('c', { text: 'And this', files: [] })).toBe(false));
  expect(text().value).toBe('Like this');
});

it('keeps what was sent until its conversation has it: the window can close at any moment', async () => {
  const stored = gate();
  renderComposer({ conversation: 'closing', onSendInput: () => stored.passed });
  const kept = () => JSON.stringify(localStorage).includes('Are there storms?');
  await userEvent.type(text(), 'Are there storms?{Enter}');
  expect(text().value).toBe('');
  await userEvent.type(text(), 'And');
  window.dispatchEvent(new Event('pagehide'));
  expect(kept()).toBe(true);
  await act(async () => stored.open());
  expect(kept()).toBe(false);
  expect(text().value).toBe('And');
});

it('keeps what was not sent in its conversation, also over a reload, and shows it to nobody else', async () => {
  const { setAccount, accountId } = SessionStore.getState();
  setAccount('ann');
  const write = async (conversation: string, written = '') => {
    const { unmount } = render(<ChatComposer busy={false} onSendInput={() => {}} conversation={conversation} />);
    const found = [text().value, ...chips()];
    if (written) await userEvent.type(text(), written);
    unmount();
    return found;
  };
  await write('a', 'Ships, as in https://a.kr/ship.png ');
  expect(await write('b', 'Islands')).toEqual(['']);
  expect(await write('a')).toEqual(['Ships, as in  ', 'ship.png']);

  setAccount('bob');
  expect(await write('b', 'Bob’s')).toEqual(['']);
  setAccount('ann');
  // Nothing of it is in the memory of the page any more.
  expect(await write('a')).toEqual(['Ships, as in  ', 'ship.png']);
  const { unmount } = render(<ChatComposer busy={false} onSendInput={() => {}} conversation="b" />);
  expect(text().value).toBe('Islands');
  await userEvent.type(text(), '{Enter}');
  await vi.waitFor(() => expect(text().value).toBe(''));
  unmount();
  expect(await write('b')).toEqual(['']);
  setAccount(accountId);
});
