import '../testing/canvasInNode';
import { beforeEach, expect, it } from 'vitest';
import { alphaBoundingBox, contextOf, createCanvas } from '../document/canvas';
import { FrameBitmapStore } from '../document/frameBitmapStore';
import { createSpriteFrame } from '../document/spriteProject';
import { resetSpriteEditor, SpriteEditorStore } from '../state/spriteEditorStore';
import { UndoHistory } from '../state/undoHistory';
import { settle } from '../state/unfinishedWork';
import {
  deleteSelectionPixels,
  flipFrameOrSelection,
  nudgeSelectionOrFrames,
  propagateRegion,
  rotateFrameOrSelection,
  scaleFrameOrSelection,
} from './editingCommands';
import { duplicateSelectedFrames, editorShortcuts, moveFrame } from './editorShortcuts';
import { currentFrameBitmap, liftSelection } from './floatingSelection';
import { advancePlayhead, togglePlayback } from './playback';

const editor = () => SpriteEditorStore.getState();
const box = (index = editor().currentIndex) => {
  const bitmap = FrameBitmapStore.get(editor().project?.frames[index]?.id ?? '');
  return bitmap && alphaBoundingBox(bitmap);
};
const rect = (x: number, y: number, w: number, h: number) => ({ x, y, w, h });

function fill(x: number, y: number, w: number, h: number): void {
  const bitmap = currentFrameBitmap()?.bitmap;
  if (!bitmap) throw new Error('There is no frame.');
  contextOf(bitmap).fillStyle = '#ff0000';
  contextOf(bitmap).fillRect(x, y, w, h);
}

beforeEach(() => {
  resetSpriteEditor();
  editor().newBlankProject(64, 32);
});

it('turns a whole frame about its middle and cuts what no longer fits', () => {
  fill(0, 0, 64, 32);
  rotateFrameOrSelection(90);
  expect(box()).toEqual(rect(16, 0, 32, 32));
  expect(editor().statusMessage).toBe('Frame rotated 90°');
  UndoHistory.undo();
  expect(box()).toEqual(rect(0, 0, 64, 32));
});

it('scales what is selected about its middle until it is committed, as one step', () => {
  fill(10, 10, 3, 3);
  editor().setSelection({ rect: rect(10, 10, 3, 3) });
  scaleFrameOrSelection(0.5);
  expect(editor().selection.floating).toMatchObject({ x: 11, y: 11, canvas: { width: 2, height: 2 } });
  expect(editor().statusMessage).toBe('Selection scaled ×0.5 — press Enter to commit');
  expect(box()).toBeNull();
  settle();
  expect(box()).toEqual(rect(11, 11, 2, 2));
  expect(UndoHistory.undo()).toBe('Move selection');
  expect(box()).toEqual(rect(10, 10, 3, 3));
});

it('scales nothing up to where the browser would give an empty picture', () => {
  float();
  const { floating } = editor().selection;
  if (floating) editor().setSelection({ floating: { ...floating, canvas: createCanvas(40_000, 1) } });
  scaleFrameOrSelection(2);
  expect(editor().selection.floating?.canvas.width).toBe(40_000);
  expect(editor().statusMessage).toBe('This can’t get any larger.');
});

/** Two by two pixels, lifted at (4, 4) and five to the right of it. */
function float(): void {
  fill(4, 4, 2, 2);
  editor().setSelection({ rect: rect(4, 4, 2, 2) });
  liftSelection();
  nudgeSelectionOrFrames(5, 0);
}
const [home, moved] = [rect(4, 4, 2, 2), rect(9, 4, 2, 2)];

it('brings pixels home while they float, still selected, and puts them back where they were', () => {
  float();
  expect([UndoHistory.undo(), box(), editor().selection]).toEqual([
    'Move selection',
    home,
    { rect: home, floating: null },
  ]);
  expect([UndoHistory.redo(), box()]).toEqual(['Move selection', moved]);
  // Lifted and put down again: nothing has happened, and the next undo takes back the step before.
  editor().setSelection({ rect: moved });
  liftSelection();
  expect([UndoHistory.undo(), box()]).toEqual(['Move selection', home]);
});

it('puts down what floats with Escape, and deletes with Delete only', () => {
  const press = (name: 'leave' | 'delete') => editorShortcuts[name].run();
  float();
  press('leave');
  expect([box(), editor().selection]).toEqual([moved, { rect: null, floating: null }]);
  UndoHistory.undo();
  liftSelection();
  press('delete');
  expect([box(), UndoHistory.undo(), box()]).toEqual([null, 'Delete selection', home]);
});

it('leaves a selection where it was after four quarter turns, and moves it along', () => {
  fill(10, 10, 4, 7);
  editor().setSelection({ rect: rect(10, 10, 4, 7) });
  const places = [1, 2, 3, 4].map(() => {
    rotateFrameOrSelection(90);
    nudgeSelectionOrFrames(1, 0);
    return editor().selection.floating?.x;
  });
  expect(places).toEqual([10, 12, 12, 14]);
  settle();
  expect(box()).toEqual(rect(14, 10, 4, 7));
});

it.each([
  ['copied', duplicateSelectedFrames, [0, 2]],
  ['left', () => editor().setCurrentIndex(1), [0]],
  ['no longer chosen', () => editor().toggleSelectFrame(0), [0]],
  ['moved', () => moveFrame(0, 1), [1]],
  ['played', togglePlayback, [0]],
] as const)('keeps the pixels that are being moved in a frame that is %s', (_, act, places) => {
  editor().insertBlankFrame(1);
  editor().setCurrentIndex(0);
  editor().extendSelectTo(1);
  float();
  act();
  expect(places.map((index) => box(index))).toEqual(places.map(() => rect(9, 4, 2, 2)));
});

it('flips the selection where it was put down, again and again', () => {
  fill(0, 0, 1, 1);
  editor().setSelection({ rect: rect(0, 0, 4, 4) });
  liftSelection();
  nudgeSelectionOrFrames(10, 0);
  flipFrameOrSelection(true);
  expect(box()).toEqual(rect(13, 0, 1, 1));
  flipFrameOrSelection(false);
  expect(box()).toEqual(rect(13, 3, 1, 1));
});

it('copies a region into the other selected frames as one step', () => {
  fill(2, 2, 2, 2);
  propagateRegion();
  expect(editor().statusMessage).toBe('Select a region first, then propagate.');
  editor().insertBlankFrame(1);
  editor().insertBlankFrame(2);
  editor().setCurrentIndex(0);
  editor().setSelection({ rect: rect(2, 2, 2, 2) });
  propagateRegion();
  expect(editor().statusMessage).toBe('Select multiple frames in the timeline first.');
  editor().extendSelectTo(2);
  propagateRegion();
  expect([box(1), box(2)]).toEqual([rect(2, 2, 2, 2), rect(2, 2, 2, 2)]);
  expect([UndoHistory.undo(), box(1), box(2)]).toEqual(['Propagate region', null, null]);
  // Pixels that were moved are copied to where they came down.
  liftSelection();
  nudgeSelectionOrFrames(5, 0);
  propagateRegion();
  expect([box(0), box(1)]).toEqual([rect(7, 2, 2, 2), rect(7, 2, 2, 2)]);
  // And all to where people see them.
  editor().setFrameOffset([0], 0, 3);
  editor().setFrameOffset([1], 4, 0);
  propagateRegion();
  expect([box(0), box(1), box(2)]).toEqual([rect(7, 2, 2, 2), rect(3, 2, 6, 5), rect(7, 2, 2, 5)]);
});

it('deletes the selected pixels, or moves whole frames when nothing is selected', () => {
  fill(0, 0, 8, 8);
  editor().setSelection({ rect: rect(0, 0, 8, 4) });
  deleteSelectionPixels();
  expect([box(), editor().selection.rect]).toEqual([rect(0, 4, 8, 4), null]);
  nudgeSelectionOrFrames(0, 10);
  expect(editor().project?.frames[0]?.offset).toEqual({ x: 0, y: 10 });
});

it('moves frames in one step for as long as a key is held, which pushes out nothing that was drawn', () => {
  fill(4, 4, 2, 2);
  const offset = () => editor().project?.frames[0]?.offset.x;
  nudgeSelectionOrFrames(1, 0);
  for (let repeats = 0; repeats < 99; repeats += 1) nudgeSelectionOrFrames(1, 0, true);
  nudgeSelectionOrFrames(5, 0);
  expect([UndoHistory.undo(), offset()]).toEqual(['Nudge frame', 100]);
  expect([UndoHistory.undo(), offset()]).toEqual(['Nudge frame', 0]);
  expect([UndoHistory.redo(), offset()]).toEqual(['Nudge frame', 100]);
});

it('copies frames once, however long the key is held', () => {
  for (const repeat of [false, true, true]) editorShortcuts.duplicate.run({ repeat } as KeyboardEvent);
  expect(editor().project?.frames).toHaveLength(2);
});

it('plays frames by their durations, with and without a loop', () => {
  const frames = [createSpriteFrame(100), createSpriteFrame(100), createSpriteFrame(50)];
  const start = { index: 0, elapsed: 0 };
  expect(advancePlayhead(start, 90, frames, true)).toEqual({ index: 0, elapsed: 90, ended: false });
  expect(advancePlayhead({ index: 0, elapsed: 90 }, 180, frames, true)).toEqual({
    index: 0,
    elapsed: 20,
    ended: false,
  });
  expect(advancePlayhead(start, 260, frames, false)).toEqual({ index: 2, elapsed: 0, ended: true });
  const stuck = [{ ...createSpriteFrame(), durationMs: 0 }];
  expect(advancePlayhead(start, 25, stuck, true).elapsed).toBe(5);
});
