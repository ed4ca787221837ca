import '../testing/canvasInNode';
import { act, render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { beforeEach, expect, it, vi } from 'vitest';
import { contextOf } from '../document/canvas';
import { FrameBitmapStore } from '../document/frameBitmapStore';
import { resetSpriteEditor, SpriteEditorStore } from '../state/spriteEditorStore';
import { QaPanel } from './QaPanel';

beforeEach(resetSpriteEditor);

it('lists what it finds, most serious first, until it is dismissed', async () => {
  const user = userEvent.setup();
  const editor = SpriteEditorStore.getState();
  editor.newBlankProject(100, 100);
  for (let count = 1; count < 4; count += 1) editor.insertBlankFrame(count);
  for (const [index, { id }] of (SpriteEditorStore.getState().project?.frames ?? []).entries()) {
    const context = contextOf(FrameBitmapStore.ensure(id, 100, 100));
    context.fillStyle = index % 2 ? '#fff' : '#222';
    context.fillRect([10, 12, 14, 34][index] ?? 0, 40, 20, 20);
  }
  render(<QaPanel />);
  const codes = () => screen.queryAllByRole('article').map((issue) => issue.querySelector('code')?.textContent);
  const found = ['position-shift', 'loop-break', 'jitter'];

  await user.click(screen.getByRole('button', { name: 'Run QA checks' }));
  await screen.findByRole('button', { name: 'Re-run QA checks' });
  expect(codes()).toEqual(found);
  editor.setCurrentIndex(0);
  await user.click(screen.getAllByRole('button', { name: 'Go to frame 4 →' })[0] as HTMLElement);
  expect(SpriteEditorStore.getState().currentIndex).toBe(3);

  for (const _ of found)
    await user.click(screen.getAllByRole('button', { name: 'Dismiss this issue' })[0] as HTMLElement);
  expect(codes()).toEqual([]);
  expect(screen.getByRole('status').textContent).toContain('3 dismissed issue(s) hidden.');

  await user.click(screen.getByRole('button', { name: 'Re-run QA checks' }));
  await vi.waitFor(() => expect(codes()).toEqual(found));

  // What was found says nothing of the next animation.
  act(() => editor.newBlankProject(10, 10));
  expect(codes()).toEqual([]);
  expect(screen.queryByRole('status')).toBeNull();
});
