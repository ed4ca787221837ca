import '../testing/canvasInNode';
import { render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { expect, it } from 'vitest';
import { SpriteEditorStore } from '../state/spriteEditorStore';
import { UndoHistory } from '../state/undoHistory';
import { MetaPanel } from './MetaPanel';

it('takes back what was typed into one field as one step', async () => {
  const editor = SpriteEditorStore.getState();
  editor.newBlankProject(8, 8);
  editor.duplicateFrames([0]);
  const notesOf = (index: number) => SpriteEditorStore.getState().project?.frames[index]?.notes;
  render(<MetaPanel />);
  const notes = screen.getByRole('textbox', { name: 'Notes' });
  await userEvent.type(notes, 'Left foot');
  editor.setCurrentIndex(0);
  await userEvent.type(notes, 'Right foot');
  expect([notesOf(0), notesOf(1)]).toEqual(['Right foot', 'Left foot']);
  UndoHistory.undo();
  expect([notesOf(0), notesOf(1)]).toEqual(['', 'Left foot']);
  // What is typed then is a step of its own.
  await userEvent.type(notes, 'Heel');
  UndoHistory.undo();
  expect([notesOf(0), notesOf(1)]).toEqual(['', 'Left foot']);
  UndoHistory.undo();
  expect([notesOf(0), notesOf(1)]).toEqual(['', '']);
});
