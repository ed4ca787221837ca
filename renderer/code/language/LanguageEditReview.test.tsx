import { render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { beforeEach, expect, it, vi } from 'vitest';
import { LanguageEditReview } from './LanguageEditReview';

const files: Record<string, string> = {
  'C:/game/a.gd': 'speed\n',
  'C:/game/b.gd': 'speed\n',
  'C:/game/c.gd': 'pace\n',
};
const calls = { apply: vi.fn(), onPreview: vi.fn(), onClosePreview: vi.fn(), onClose: vi.fn() };
const load = async (path: string) => files[path] ?? '';
beforeEach(() => vi.resetAllMocks());

const review = (...uris: string[]) => {
  const range = { start: { line: 0, character: 0 }, end: { line: 0, character: 0 } };
  const renamed = { ...range, end: { line: 0, character: 5 } };
  const changes = uris.map((uri) => [
    uri,
    [uri.endsWith('c.gd') ? { range, newText: '' } : { range: renamed, newText: 'pace' }],
  ]);
  render(
    <LanguageEditReview edit={{ changes: Object.fromEntries(changes) }} root={'C:\\game\\'} load={load} {...calls} />,
  );
};
const applyButton = () => screen.getByRole<HTMLButtonElement>('button', { name: 'Apply approved changes' });

it('applies what is approved once everything is decided', async () => {
  const user = userEvent.setup();
  review('file:///c%3A/game/a.gd', 'file:///C:/game/b.gd', 'file:///C:/game/c.gd');
  await user.click(await screen.findByRole('button', { name: 'a.gd' }));
  expect(calls.onPreview).toHaveBeenCalledWith({ path: 'a.gd', original: 'speed\n', modified: 'pace\n' });
  expect(screen.queryByText('c.gd')).toBeNull();

  await user.click(screen.getAllByRole('button', { name: 'Approve' })[0] as HTMLElement);
  expect(calls.onClosePreview).toHaveBeenCalledTimes(1);
  expect(applyButton().disabled).toBe(true);
  await user.click(screen.getAllByRole('button', { name: 'Reject' })[1] as HTMLElement);
  expect(calls.onClosePreview).toHaveBeenCalledTimes(1);

  calls.apply.mockRejectedValueOnce(new Error('The disk is full'));
  await user.click(applyButton());
  expect((await screen.findByRole('alert')).textContent).toBe('Error: The disk is full');
  expect(calls.onClose).not.toHaveBeenCalled();
  await user.click(applyButton());
  expect(calls.onClose).toHaveBeenCalledTimes(1);
  const unifiedDiff = '--- a/a.gd\n+++ b/a.gd\n@@ -1,1 +1,1 @@\n-speed\n+pace\n';
  expect(calls.apply).toHaveBeenLastCalledWith({
    baseGraphVersion: 0,
    validation: [],
    changes: [{ path: 'a.gd', operation: 'update', reason: '', unifiedDiff }],
  });
});

it('refuses a change outside the project', async () => {
  review('file:///C:/game/a.gd', 'file:///C:/game2/b.gd');
  expect((await screen.findByRole('alert')).textContent).toBe('Error: Language edit is outside the project');
  expect(applyButton().disabled).toBe(true);
});
