// @vitest-environment node
import '../testing/canvasInNode';
import { beforeEach, expect, it } from 'vitest';
import { alphaBoundingBox, readPixels } from '../document/canvas';
import { FrameBitmapStore } from '../document/frameBitmapStore';
import { createSpriteFrame } from '../document/spriteProject';
import { beginLoad } from './loads';
import { commitPixelEdit } from './pixelEdit';
import { resetSpriteEditor, SpriteEditorStore, showLoadedProject } from './spriteEditorStore';
import { UndoHistory } from './undoHistory';

const editor = () => SpriteEditorStore.getState();
/** Frames are told apart by their notes. */
const frames = () =>
  editor()
    .project?.frames.map(({ notes }) => notes.toUpperCase())
    .join('');

function open(names: string): void {
  editor().newBlankProject(8, 8);
  const project = editor().project;
  if (!project) throw new Error('There is no project.');
  const list = [...names].map((notes, index) => ({ ...createSpriteFrame(100 * (index + 1)), notes }));
  showLoadedProject({ ...project, frames: list }, new Map());
}

function paint(label: string, frameIds: string[], x: number, y: number, color: string): void {
  commitPixelEdit(label, frameIds, [{ x, y, w: 1, h: 1 }], (context) => {
    context.fillStyle = color;
    context.fillRect(x, y, 1, 1);
  });
}

beforeEach(resetSpriteEditor);

it.each([
  ['reorders', 'abcd', () => editor().reorderFrame(0, 2), 'BCAD', 2, 0],
  ['duplicates', 'abcde', () => editor().duplicateFrames([3, 1]), 'ABCDBDE', 4, 1],
  ['deletes', 'abcd', () => editor().deleteFrames([2, 0]), 'BD', 0, 2],
  ['inserts', 'ab', () => editor().insertBlankFrame(2), 'AB', 2, 1],
])('%s frames, back and forth', (_, names, act, after, shown, shownBefore) => {
  open(names);
  act();
  expect([frames(), editor().currentIndex]).toEqual([after, shown]);
  UndoHistory.undo();
  expect([frames(), editor().currentIndex]).toEqual([names.toUpperCase(), shownBefore]);
  UndoHistory.redo();
  expect([frames(), editor().currentIndex, editor().selectedIndices]).toEqual([after, shown, [shown]]);
});

it('keeps the pixels of deleted frames for as long as they can come back', () => {
  open('abc');
  const id = editor().project?.frames[1]?.id ?? '';
  const bitmap = FrameBitmapStore.get(id);
  editor().deleteFrames([1]);
  expect(FrameBitmapStore.get(id)).toBeUndefined();
  UndoHistory.undo();
  expect(FrameBitmapStore.get(id)).toBe(bitmap);

  // Large steps push out the oldest; the last one stays, whatever its size.
  const count = (...megabytes: number[]) => {
    UndoHistory.clear();
    for (const size of megabytes)
      UndoHistory.push({ label: 'Paint', undo: () => {}, redo: () => {}, bytes: () => size * 1e6 });
    let steps = 0;
    while (UndoHistory.undo()) steps += 1;
    return steps;
  };
  expect([count(300, 200, 100, 200), count(100, 900)]).toEqual([3, 1]);
});

it('keeps at least one frame, and durations within their limits', () => {
  open('ab');
  editor().deleteFrames([0, 1]);
  expect(frames()).toBe('AB');
  expect(editor().statusMessage).toBe('Cannot delete every frame — a sprite needs at least one.');
  const durations = [4.5, 9.6, 10.5, 10_000.5].map((wanted) => {
    editor().setFrameDuration([0], wanted);
    return editor().project?.frames[0]?.durationMs;
  });
  expect(durations).toEqual([10, 10, 11, 10_000]);
});

it('takes no more frames than can be opened again', () => {
  open('a'.repeat(1999));
  editor().duplicateFrames([0, 1]);
  expect(editor().statusMessage).toBe("2001 frame(s) of 8×8 pixels don't fit into the editor");
  editor().insertBlankFrame(0);
  editor().insertBlankFrame(0);
  expect(editor().project?.frames).toHaveLength(2000);
});

it('selects frames in order and never none', () => {
  open('abcdef');
  editor().setCurrentIndex(5);
  editor().toggleSelectFrame(5);
  expect(editor().selectedIndices).toEqual([5]);
  editor().extendSelectTo(2);
  expect([editor().selectedIndices, editor().currentIndex]).toEqual([[2, 3, 4, 5], 5]);
  editor().toggleSelectFrame(5);
  expect([editor().selectedIndices, editor().currentIndex]).toEqual([[2, 3, 4], 2]);
});

it('takes back the pixels of many frames in one step', () => {
  open('abc');
  const ids = editor().project?.frames.map(({ id }) => id) ?? [];
  paint('Begin', ids, 1, 1, '#112233');
  paint('Clean up', ids, 5, 6, '#ff0000');
  const boxes = () => ids.map((id) => alphaBoundingBox(FrameBitmapStore.ensure(id, 8, 8)));
  const [one, both] = [
    { x: 1, y: 1, w: 1, h: 1 },
    { x: 1, y: 1, w: 5, h: 6 },
  ];
  expect(UndoHistory.undo()).toBe('Clean up');
  expect(boxes()).toEqual([one, one, one]);
  UndoHistory.redo();
  expect(boxes()).toEqual([both, both, both]);
  const pixel = (6 * 8 + 5) * 4;
  expect([...readPixels(FrameBitmapStore.ensure(ids[2] ?? '', 8, 8)).data.slice(pixel, pixel + 4)]).toEqual([
    255, 0, 0, 255,
  ]);
});

it('goes to a frame that a step changes unless one is shown, and to a selected one without losing the others', () => {
  open('abc');
  const ids = editor().project?.frames.map(({ id }) => id) ?? [];
  const steps: Record<string, () => void> = {
    pixels: () => paint('Paint', ids.slice(0, 2), 1, 1, '#112233'),
    settings: () => editor().setFrameDuration([0, 1], 500),
    both: () =>
      UndoHistory.group('Both', () => {
        paint('Paint', ids.slice(0, 1), 2, 2, '#112233');
        editor().setFrameOffset([1], 1, 0);
      }),
  };
  const shownAfter = (travel: () => void, selected: number[]) => {
    editor().selectFrames(selected, selected.at(-1));
    travel();
    return `${editor().currentIndex} of ${editor().selectedIndices}`;
  };
  for (const [name, act] of Object.entries(steps)) {
    act();
    const seen = [[2], [1], [1, 2]].map((selected) => [
      shownAfter(UndoHistory.undo, selected),
      shownAfter(UndoHistory.redo, selected),
    ]);
    expect(seen, name).toEqual([
      ['0 of 0', '0 of 0'],
      ['1 of 1', '1 of 1'],
      ['1 of 1,2', '1 of 1,2'],
    ]);
  }
});

it('drops a selection with its frame, whatever takes the frame away', () => {
  open('abc');
  const select = () => editor().setSelection({ rect: { x: 0, y: 0, w: 2, h: 2 } });
  const ways: Record<string, () => void> = {
    move: () => editor().setCurrentIndex(1),
    toggle: () => {
      editor().extendSelectTo(2);
      editor().toggleSelectFrame(1);
    },
    remove: () => editor().deleteFrames([editor().currentIndex]),
    undo: () => UndoHistory.undo(),
  };
  for (const [way, act] of Object.entries(ways)) {
    select();
    act();
    expect(editor().selection.rect, way).toBeNull();
  }
  select();
  editor().setFrameOffset([editor().currentIndex], 1, 0);
  expect(editor().selection.rect).not.toBeNull();
});

it('remembers 64 steps, and no load that something newer has overtaken', () => {
  open('ab');
  for (let step = 0; step < 65; step += 1) editor().setFrameOffset([0], 1, 0);
  let undone = 0;
  while (UndoHistory.undo()) undone += 1;
  expect(undone).toBe(64);
  expect(editor().project?.frames[0]?.offset.x).toBe(1);

  const slow = beginLoad();
  const quick = beginLoad();
  expect([slow.isCurrent(), quick.isCurrent()]).toEqual([false, true]);
  editor().newBlankProject(4, 4);
  expect(quick.isCurrent()).toBe(false);
});
