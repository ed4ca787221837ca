// @vitest-environment node
import '../testing/canvasInNode';
import { createHash } from 'node:crypto';
import { expect, it, vi } from 'vitest';
import { commitPixelEdit } from '../state/pixelEdit';
import { resetSpriteEditor, SpriteEditorStore } from '../state/spriteEditorStore';
import { UndoHistory } from '../state/undoHistory';
import { contextOf, createCanvas, readPixels } from './canvas';
import { FrameBitmapStore } from './frameBitmapStore';
import { finishPainting, paintLater, whenPainted } from './latePainting';

it('ends in the right pixels, however quickly people go back and forth while frames are being painted', async () => {
  // Of several patches each.
  const [width, height] = [1100, 900];
  resetSpriteEditor();
  SpriteEditorStore.getState().newBlankProject(width, height);
  for (let count = 1; count < 5; count += 1) SpriteEditorStore.getState().insertBlankFrame(count);
  const ids = SpriteEditorStore.getState().project?.frames.map(({ id }) => id) ?? [];
  // Reads without finishing the late painting, which would otherwise hide a wrong order in the
  // background.
  const look = () => {
    const hash = createHash('md5');
    for (const id of ids) hash.update(readPixels(FrameBitmapStore.getUnfinished(id) ?? createCanvas(1, 1)).data);
    return hash.digest('hex');
  };
  const states = [look()];
  for (const color of ['#a02040', '#20a040', '#2040a0']) {
    commitPixelEdit('Paint', ids, null, (context) => {
      context.fillStyle = color;
      // Each edit lies 20 pixels further right than the last, so they overlap in part; the ninth
      // rectangle runs past the right edge.
      for (let at = 0; at < 9; at += 1) context.fillRect(at * 130 + states.length * 20, at * 101, 60, 75);
    });
    states.push(look());
  }
  // Four distinct pictures, so that ending in the wrong state can't pass.
  expect(new Set(states).size).toBe(4);

  let at = 3;
  // Stays within the four states: from 3 down to 0 on the fifth turn, and at 2 in the end.
  for (const [turn, way] of [...'uuruurruruurr'].entries()) {
    if (way === 'u') UndoHistory.undo();
    else UndoHistory.redo();
    at += way === 'u' ? -1 : 1;
    // Just longer than the 50 ms before background painting starts, so that it gets in between
    // some turns.
    if (turn % 3 === 0) await new Promise((resolve) => setTimeout(resolve, 51));
    // Finishes one frame at once while others still wait: frames 0, 4, 3 and 2 in turn.
    if (turn % 4 === 0) FrameBitmapStore.get(ids[turn % 5] ?? '');
  }
  await whenPainted();
  expect(look()).toBe(states[at]);
});

it('paints what failed as soon as it can, before anything that came later', async () => {
  vi.useFakeTimers();
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const canvas = createCanvas(1, 1);
  const paint = vi.fn((color: string) => {
    contextOf(canvas).fillStyle = color;
    contextOf(canvas).fillRect(0, 0, 1, 1);
  });
  const failure = new RangeError('Out of memory');
  const fail = () => {
    throw failure;
  };
  // The first failure meets `finishPainting`, the second the background, which warns and waits a
  // second.
  paint.mockImplementationOnce(fail).mockImplementationOnce(fail);
  paintLater(canvas, () => paint('#ff0000'));
  paintLater(canvas, () => paint('#00ff00'));
  expect(() => finishPainting(canvas)).toThrow(failure);
  const painted = whenPainted();
  // Covers the first 50 ms and the second of waiting after the failure.
  await vi.advanceTimersByTimeAsync(10_000);
  await painted;
  // Red stays at the head of the queue through both failures, and green is painted only after it.
  expect(paint.mock.calls.map(([color]) => color)).toEqual(['#ff0000', '#ff0000', '#ff0000', '#00ff00']);
  expect([...readPixels(canvas).data]).toEqual([0, 255, 0, 255]);
  expect(warn).toHaveBeenCalledOnce();
  warn.mockRestore();
  vi.useRealTimers();
});
