import { toWhole } from '../commands/canvasTransforms';
import { cloneCanvas } from '../document/canvas';
import { bitmapContentBox, contentBox } from '../document/contentBox';
import { FrameBitmapStore } from '../document/frameBitmapStore';
import type { Point, SpriteFrame } from '../document/spriteProject';
import { PixelEdit } from '../state/pixelEdit';
import { SpriteEditorStore } from '../state/spriteEditorStore';
import { UndoHistory } from '../state/undoHistory';
import { settle } from '../state/unfinishedWork';

type AlignMode = 'bbox-center' | 'bottom-baseline' | 'anchor';

/** By frame index; frames without content have none. */
function computeAlignOffsets(
  frames: readonly SpriteFrame[],
  targets: readonly number[],
  mode: AlignMode,
  canvasWidth: number,
  canvasHeight: number,
  anchor?: Point,
): Map<number, Point> {
  const boxes = targets.flatMap((index) => {
    const frame = frames[index];
    const box = frame && bitmapContentBox(frame.id);
    return box ? [{ index, box, offset: frame.offset }] : [];
  });
  const bottoms = boxes.map(({ box, offset }) => box.y + box.h + offset.y).sort((a, b) => a - b);
  const baseline = bottoms[bottoms.length >> 1] ?? canvasHeight;
  const middle = { x: canvasWidth / 2, y: canvasHeight / 2 };
  const target = mode === 'anchor' ? (anchor ?? middle) : middle;
  return new Map(
    boxes.map(({ index, box }) => [
      index,
      {
        x: toWhole(target.x - (box.x + box.w / 2)),
        y: toWhole(mode === 'bottom-baseline' ? baseline - (box.y + box.h) : target.y - (box.y + box.h / 2)),
      },
    ]),
  );
}

export function autoAlignFrames(mode: AlignMode, anchor?: Point): void {
  settle();
  const { project, selectedIndices, updateFrames, setStatus } = SpriteEditorStore.getState();
  if (!project) return;
  const { frames, canvasWidth, canvasHeight } = project;
  const targets = selectedIndices.length > 1 ? selectedIndices : frames.map((_, index) => index);
  const offsets = computeAlignOffsets(frames, targets, mode, canvasWidth, canvasHeight, anchor);
  const byId = new Map([...offsets].map(([index, offset]) => [frames[index]?.id, offset]));
  updateFrames(
    [...offsets.keys()],
    (frame) => ({ ...frame, offset: byId.get(frame.id) ?? frame.offset }),
    `Auto-align (${mode})`,
  );
  setStatus(`Aligned ${offsets.size} frame(s) · ${mode}`);
}

/** Writes the offsets of all frames into their pixels, as one step. */
export function bakeOffsets(): void {
  settle();
  const { project, updateFrames, setStatus } = SpriteEditorStore.getState();
  if (!project) return;
  const moved = project.frames.flatMap((frame, index) => {
    const bitmap = FrameBitmapStore.get(frame.id);
    return bitmap && (frame.offset.x !== 0 || frame.offset.y !== 0) ? [{ frame, index, bitmap }] : [];
  });
  if (moved.length === 0) {
    setStatus('No offsets to bake');
    return;
  }
  UndoHistory.group('Bake offsets', () => {
    const edit = new PixelEdit();
    for (const { frame, bitmap } of moved) {
      const before = cloneCanvas(bitmap);
      edit.paint(frame.id, null, (context) => {
        context.clearRect(0, 0, bitmap.width, bitmap.height);
        context.drawImage(before, frame.offset.x, frame.offset.y);
      });
    }
    edit.commit('Bake offset');
    updateFrames(
      moved.map(({ index }) => index),
      (frame) => ({ ...frame, offset: { x: 0, y: 0 } }),
      'Bake offsets',
    );
  });
  setStatus(`Baked offsets into ${moved.length} frame(s)`);
}

export interface Jitter {
  index: number;
  bboxCenter: Point | null;
  /** From the mean of all frames. */
  deviation: Point;
}

export function measureJitter(frames: readonly SpriteFrame[]): Jitter[] {
  const centres = frames.map((frame) => {
    const box = contentBox(frame);
    return box && { x: box.x + box.w / 2, y: box.y + box.h / 2 };
  });
  const known = centres.filter((centre) => centre !== null);
  const mean = (axis: 'x' | 'y') => known.reduce((sum, centre) => sum + centre[axis], 0) / Math.max(1, known.length);
  const [x, y] = [mean('x'), mean('y')];
  return centres.map((bboxCenter, index) => ({
    index,
    bboxCenter,
    deviation: bboxCenter ? { x: bboxCenter.x - x, y: bboxCenter.y - y } : { x: 0, y: 0 },
  }));
}
