// @vitest-environment node
import '../testing/canvasInNode';
import { beforeEach, expect, it } from 'vitest';
import { deleteSelectionPixels, nudgeSelectionOrFrames } from '../commands/editingCommands';
import { alphaBoundingBox, contextOf, createCanvas, readPixels } from '../document/canvas';
import { FrameBitmapStore } from '../document/frameBitmapStore';
import { resetSpriteEditor, SpriteEditorStore } from '../state/spriteEditorStore';
import { UndoHistory } from '../state/undoHistory';
import { beginDrag } from '../state/unfinishedWork';
import { StagePainter } from './StagePainter';
import { beginToolDrag } from './spriteTools';
import { stageToCanvas, wheelZoom, zoomAt, zoomToFit } from './stageGeometry';

/**
 * Asks for the state anew each time, so that a check after a drag sees what the drag wrote.
 */
const editor = () => SpriteEditorStore.getState();
const frame = () => {
  const found = editor().project?.frames[editor().currentIndex];
  if (!found) throw new Error('There is no frame.');
  return found;
};
const bitmap = () => FrameBitmapStore.ensure(frame().id, 64, 64);

/**
 * With no further points this is a click: the drag begins and ends without a move. Some presses
 * return null because they are done at once, such as adding a socket, hence the optional calls.
 */
function drag(from: [number, number], ...to: [number, number][]): void {
  const begun = beginToolDrag({ point: { x: from[0], y: from[1] }, altKey: false });
  for (const [x, y] of to) begun?.move({ x, y });
  begun?.end();
}

beforeEach(() => {
  resetSpriteEditor();
  editor().newBlankProject(64, 64);
  editor().setTool('brush');
});

it('keeps the point under the pointer while zooming, and fits a sprite into the stage', () => {
  const stage = { width: 800, height: 600 };
  const project = { canvasWidth: 64, canvasHeight: 64 };
  const fitted = zoomToFit(stage, project);
  // The height decides: (600 - 96) / 64 is 7.875, while the width would allow (800 - 96) / 64 =
  // 11.
  expect(fitted).toEqual({ zoom: 7.875, pan: { x: 0, y: 0 } });
  const pointer = { x: 123, y: 456 };
  const zoomed = zoomAt(pointer, 1.2, stage, project, fitted);
  const [before, after] = [fitted, zoomed].map((view) => stageToCanvas(pointer, stage, project, view));
  expect(after?.x).toBeCloseTo(before?.x ?? 0, 9);
  expect(after?.y).toBeCloseTo(before?.y ?? 0, 9);
  // 7.875 * 1000 is cut to the greatest zoom.
  expect(zoomAt(pointer, 1000, stage, project, fitted).zoom).toBe(64);
});

// Each row is an event, the device pixel ratio and the factor expected. At 125 %, 80 * 1.25 makes
// the 100 of a full notch. A pinch ignores the ratio: 5 / 100 gives e^0.05 = 1.0513. The quick
// wheel and the mouse with Ctrl would go further, but stop at one notch.
it.each([
  ['a notch of a mouse', { deltaY: -100, ctrlKey: false }, 1, 1.2],
  ['one at 125 %', { deltaY: 80, ctrlKey: false }, 1.25, 1 / 1.2],
  ['a quick wheel', { deltaY: -480, ctrlKey: false }, 1, 1.2],
  ['fingers that move a little', { deltaY: -4, ctrlKey: false }, 1, 1.0073],
  ['a pinch', { deltaY: -5, ctrlKey: true }, 2, 1.0513],
  ['a mouse that scrolls by screens', { deltaY: -1, deltaMode: 2, ctrlKey: false }, 1, 1.2],
  ['a mouse with Ctrl', { deltaY: 100, ctrlKey: true }, 1, 1 / 1.2],
])('zooms as far as %s goes', (_, event, devicePixels, factor) => {
  // The default stands before the spread, so that the row with a deltaMode of its own overrides
  // it.
  expect(wheelZoom({ deltaMode: 0, ...event }, devicePixels)).toBeCloseTo(factor, 4);
});

it('paints one dab with a click, where the pixels of a moved frame are shown', () => {
  drag([32, 32]);
  // A dab of size 2 begins half its size before the pointer, so a click at 32 fills 31 and 32.
  expect(alphaBoundingBox(bitmap())).toEqual({ x: 31, y: 31, w: 2, h: 2 });
  expect([...readPixels(bitmap()).data.slice((31 * 64 + 31) * 4, (31 * 64 + 31) * 4 + 4)]).toEqual([
    232, 238, 248, 255,
  ]);
  expect(UndoHistory.undo()).toBe('Brush stroke');
  expect(alphaBoundingBox(bitmap())).toBeNull();
  // A stroke beside the canvas is no undo step, and leaves the redo history.
  drag([-9, 32]);
  // The redo that is still there belongs to the stroke undone above.
  expect([UndoHistory.canUndo(), UndoHistory.canRedo()]).toEqual([false, true]);

  editor().setFrameOffset([0], 5, 0);
  drag([32, 32]);
  // The offset of 5 puts canvas x 32 at bitmap x 27, and the dab begins one pixel before that.
  expect(alphaBoundingBox(bitmap())?.x).toBe(26);
  editor().setBrush({ opacity: 0.05 });
  editor().setTool('eraser');
  drag([20, 32], [40, 32]);
  // The dabs run from 15 to 35 in the bitmap, over the pixels at 26 and 27. Nothing is left of
  // them even at an opacity of 0.05, because erasing ignores it.
  expect(alphaBoundingBox(bitmap())).toBeNull();
  editor().setBrush({ opacity: 1 });
});

it('selects whole pixels inside the frame, and moves what is selected', () => {
  drag([10, 10], [20, 20]);
  editor().setTool('marquee');
  drag([30.4, 30.6], [-5, 12.2]);
  // Corners go to the nearest pixel edge and stay inside the frame: x from 30.4 and -5 becomes 30
  // and 0, y from 30.6 and 12.2 becomes 31 and 12.
  expect(editor().selection.rect).toEqual({ x: 0, y: 12, w: 30, h: 19 });
  editor().setTool('move');
  drag([15, 15], [25.4, 15]);
  // The press at 15, 15 lies inside the selection, so its pixels move and not the frame. The 10.4
  // dragged is rounded to 10.
  expect(editor().selection.floating).toMatchObject({ x: 10, y: 12 });
  editor().setTool('marquee');
  drag([50, 50], [51, 60]);
  // One pixel wide is too small to be a selection, however high it is, so this drag only
  // deselects.
  expect(editor().selection.rect).toBeNull();
});

it('moves frames, pivots, sockets and hitboxes, each in one step', () => {
  editor().setTool('move');
  drag([10, 10], [12, 10], [15.2, 7.6]);
  // Measured from the press and not from the move before: 5.2 and -2.4 are rounded to 5 and -2.
  expect(frame().offset).toEqual({ x: 5, y: -2 });
  editor().setTool('pivot');
  drag([32, 16]);
  expect(frame().pivot).toEqual({ x: 0.5, y: 0.25, preset: 'custom' });
  editor().setTool('socket');
  drag([8.4, 8.4]);
  drag([8, 8], [20, 20]);
  // The first drag adds the socket at 8, 8 on its press. The second begins within reach of it and
  // so moves it, instead of adding another.
  expect(frame().sockets).toMatchObject([{ name: 'socket_1', position: { x: 20, y: 20 } }]);
  editor().setTool('hitbox');
  drag([30, 30], [30.5, 30.4]);
  drag([30, 30], [40, 50]);
  drag([35, 40], [36, 41]);
  // The first drag is at most one pixel wide and adds nothing. The second draws a box at 30, 30,
  // and the third begins inside it and shifts it by one pixel each way.
  expect(frame().hitboxes).toMatchObject([{ label: 'box_1', shape: { x: 31, y: 31, w: 10, h: 20 } }]);
  const undone: (string | undefined)[] = [];
  while (UndoHistory.canUndo()) undone.push(UndoHistory.undo());
  // Newest first. The box that was too small has left no step.
  expect(undone).toEqual(['Move hitbox', 'Add hitbox', 'Move socket', 'Add socket', 'Set pivot', 'Move frame']);
  expect(frame()).toMatchObject({ offset: { x: 0, y: 0 }, hitboxes: [], sockets: [] });
});

it('ends a drag before a key changes its frame', () => {
  const hold = (from: [number, number], to: [number, number]) => {
    const begun = beginToolDrag({ point: { x: from[0], y: from[1] }, altKey: false });
    begun?.move({ x: to[0], y: to[1] });
    // The end of the drag is only handed over here. The command that follows has to call it, or
    // the checks below would miss the dragged change.
    beginDrag(() => begun?.end());
  };
  editor().setSelection({ rect: { x: 0, y: 0, w: 64, h: 20 } });
  hold([10, 10], [10, 40]);
  deleteSelectionPixels();
  // The stroke covers rows 9 to 40. Deleting rows 0 to 19 leaves 20 to 40, which is 21 rows, and
  // shows that the stroke was finished before the deletion.
  expect(alphaBoundingBox(bitmap())).toMatchObject({ y: 20, h: 21 });
  expect([UndoHistory.undo(), alphaBoundingBox(bitmap())?.y]).toEqual(['Delete selection', 9]);
  expect([UndoHistory.undo(), alphaBoundingBox(bitmap())]).toEqual(['Brush stroke', null]);

  editor().setTool('hitbox');
  hold([10, 10], [20, 20]);
  editor().duplicateFrames([0]);
  // Both frames have the box, so it was added before the frame was copied.
  expect(editor().project?.frames.map(({ hitboxes }) => hitboxes.length)).toEqual([1, 1]);
  editor().setTool('move');
  hold([30, 30], [34, 30]);
  nudgeSelectionOrFrames(1, 0);
  // 4 from the drag and 1 from the nudge. They are separate steps, hence the two undos below.
  expect(frame().offset.x).toBe(5);
  UndoHistory.undo();
  UndoHistory.undo();
  expect(frame().offset.x).toBe(0);
});

it('draws the frame with its neighbours below it', () => {
  drag([32, 32]);
  editor().insertBlankFrame(1);
  editor().setOnion({ enabled: true });
  editor().setView({ zoom: 1, background: 'dark', showGuides: false });
  const canvas = createCanvas(100, 100);
  const scene = { size: { width: 100, height: 100 }, ratio: 1, blink: false, rubberBand: null };
  const pixelAt = (x: number, y: number) => [...contextOf(canvas).getImageData(x, y, 1, 1).data].slice(0, 3);
  new StagePainter().paint(contextOf(canvas), { ...scene, state: editor() });
  // A canvas of 64 centred in 100 begins at 18, so bitmap pixel 31 of the dab is shown at 49.
  const [red = 0, green = 0, blue = 0] = pixelAt(49, 49);
  expect(red > green && red > blue).toBe(true);
  editor().setPlayback({ playing: true, playIndex: 1 });
  new StagePainter().paint(contextOf(canvas), { ...scene, state: editor() });
  expect(pixelAt(49, 49)).toEqual([20, 23, 28]);
  editor().setPlayback({ playing: false });
  editor().setOnion({ enabled: false });
});
