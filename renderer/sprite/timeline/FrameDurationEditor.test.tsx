import '../testing/canvasInNode';
import { render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { expect, it } from 'vitest';
import { SpriteEditorStore } from '../state/spriteEditorStore';
import { UndoHistory } from '../state/undoHistory';
import { FrameDurationEditor } from './FrameDurationEditor';

it('changes the selected frames, and nothing when people only look into the field', async () => {
  const user = userEvent.setup();
  const editor = () => SpriteEditorStore.getState();
  editor().newBlankProject(8, 8);
  editor().duplicateFrames([0]);
  editor().setFrameDuration([1], 250);
  const durations = () => editor().project?.frames.map(({ durationMs }) => durationMs);
  UndoHistory.undo();
  const { rerender } = render(<FrameDurationEditor indices={[0]} valueMs={100} isStop />);
  await user.dblClick(screen.getByRole('button'));
  await user.click(document.body);
  expect([durations(), UndoHistory.canRedo()]).toEqual([[100, 100], true]);

  // The time of one frame is given to the others as well.
  UndoHistory.redo();
  rerender(<FrameDurationEditor indices={[0, 1]} valueMs={100} isStop />);
  await user.dblClick(screen.getByRole('button'));
  await user.keyboard('{Enter}');
  expect(durations()).toEqual([100, 100]);
});
