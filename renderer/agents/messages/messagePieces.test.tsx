import { act, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, describe, expect, it, vi } from 'vitest';
import { ChatBubble } from './ChatBubble';
import { attachmentKind, downloadChatFile } from './chatFiles';
import { GeneratingResponseBubble } from './GeneratingResponseBubble';
import { MessageBody } from './MessageBody';
import { EditedPath, FileKindBadge, PatchDecisionBadge, PatchedPath } from './messageBadges';

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

it('draws no bubble around nothing', () => {
  const { container } = render(
    <>
      <ChatBubble author="user" chips="chips" />
      <ChatBubble author="assistant" extra="files" />
    </>,
  );
  expect(container.querySelector('.quorvel-said')).toBeNull();
  expect(container.textContent).toBe('chipsfiles');
});

it('says that an answer is on its way', () => {
  render(<GeneratingResponseBubble />);
  expect(screen.getByRole('status', { name: 'Generating response' }).textContent).toBe('');
});

it('marks files, changes and decisions with the same codes everywhere', () => {
  const { container } = render(
    <ul>
      <li>
        <FileKindBadge kind="document" />
      </li>
      {['create', 'modify', 'delete', 'rename'].map((operation) => (
        <li key={operation}>
          <PatchedPath operation={operation} path="a" />
        </li>
      ))}
      <li>
        <EditedPath action="deleted" path="a" />
      </li>
      <li>
        <PatchDecisionBadge decision="conflict" />
      </li>
    </ul>,
  );
  const marks = Array.from(container.querySelectorAll('li'), ({ textContent }) => textContent);
  expect(marks).toEqual(['DOC', 'Aa', 'Ma', 'Da', 'renamea', '- deleteda', 'Conflict']);
});

it.each([
  [{ label: 'shot.PNG?size=2' }, 'image'],
  [{ label: 'notes.txt' }, 'file'],
  [{ label: 'shot.png', kind: 'file' as const }, 'file'],
])('knows the kind of the attachment %j', (attachment, kind) => {
  expect(attachmentKind(attachment)).toBe(kind);
});

it('offers a file of the conversation to the browser, and releases it afterwards', async () => {
  vi.useFakeTimers();
  const createObjectURL = vi.fn((_: Blob) => 'blob:1');
  const revokeObjectURL = vi.fn();
  Object.assign(URL, { createObjectURL, revokeObjectURL });
  const clicked: string[] = [];
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (this: HTMLAnchorElement) {
    clicked.push(this.download, this.href);
  });
  downloadChatFile({ name: 'plan.md', mime: 'text/markdown', content: '# 용' });
  expect(clicked).toEqual(['plan.md', 'blob:1']);
  expect(createObjectURL.mock.calls[0]?.[0]).toMatchObject({ type: 'text/markdown', size: 5 });
  expect(revokeObjectURL).not.toHaveBeenCalled();
  vi.runAllTimers();
  expect(revokeObjectURL).toHaveBeenCalledWith('blob:1');
});

describe('the copy button', () => {
  const isCopied = () => screen.getByRole('button', { name: 'Copy' }).querySelector('.lucide-check') !== null;
  const press = () => act(async () => void fireEvent.click(screen.getByRole('button', { name: 'Copy' })));
  const wait = (ms: number) => act(() => vi.advanceTimersByTime(ms));

  it('shows for two seconds that it has copied, counted from the last press', async () => {
    vi.useFakeTimers();
    const onCopy = vi.fn(async () => {});
    const body = (copyKey: string) => <MessageBody {...{ onCopy, copyKey }} copyLabel="Copy" />;
    const { rerender } = render(body('a'));
    await press();
    wait(1500);
    await press();
    wait(1500);
    expect(isCopied()).toBe(true);
    wait(500);
    expect(isCopied()).toBe(false);

    await press();
    onCopy.mockRejectedValueOnce(new Error('refused'));
    await press();
    expect(isCopied()).toBe(false);

    await press();
    rerender(body('b'));
    expect(isCopied()).toBe(false);
  });

  it('is there only where there is something to copy', () => {
    render(<MessageBody>Text</MessageBody>);
    expect(screen.queryByRole('button')).toBeNull();
  });
});
