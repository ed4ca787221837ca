import '../testing/canvasInNode';
import { render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { expect, it } from 'vitest';
import { SpriteEditorStore } from '../state/spriteEditorStore';
import { UndoHistory } from '../state/undoHistory';
import { FramePanel } from './FramePanel';

it('takes a number back to what it was before somebody typed, not digit by digit', async () => {
  const user = userEvent.setup();
  SpriteEditorStore.getState().newBlankProject(8, 8);
  const frame = () => SpriteEditorStore.getState().project?.frames[0];
  render(<FramePanel />);
  const type = async (label: string, text: string) => {
    await user.tripleClick(screen.getByLabelText(label));
    await user.keyboard(`${text}{Enter}`);
  };
  await type('Duration (ms)', '250');
  await type('Duration (ms)', '400');
  await type('X', '-12');
  expect([frame()?.durationMs, frame()?.offset.x]).toEqual([400, -12]);
  UndoHistory.undo();
  expect(frame()?.offset.x).toBe(0);
  UndoHistory.undo();
  expect(frame()?.durationMs).toBe(250);
  UndoHistory.undo();
  expect(frame()?.durationMs).toBe(100);
});
