// What acts on the current frame's pixels, or on its selection, without a drag on the stage.
import { cropCanvas, type FrameCanvas, isPossibleSize } from '../document/canvas';
import { FrameBitmapStore } from '../document/frameBitmapStore';
import { commitPixelEdit, PixelEdit } from '../state/pixelEdit';
import { NO_SELECTION, SpriteEditorStore } from '../state/spriteEditorStore';
import { UndoHistory } from '../state/undoHistory';
import { endDrag } from '../state/unfinishedWork';
import { drawCentred, flipCanvasRegion, rotateCanvas, scaleCanvas } from './canvasTransforms';
import {
  currentFrameBitmap,
  deleteFloatingSelection,
  landSelection,
  liftSelection,
  samePlaceIn,
  transformFloating,
} from './floatingSelection';

const editor = () => SpriteEditorStore.getState();
const inPixelMode = () => editor().project?.mode === 'pixel';

type Transform = (bitmap: FrameCanvas, pixelMode: boolean) => FrameCanvas;

function transformWholeFrame(label: string, transform: Transform): void {
  const current = currentFrameBitmap();
  if (!current) return;
  const transformed = transform(current.bitmap, inPixelMode());
  commitPixelEdit(label, [current.frame.id], null, (context) => drawCentred(context, transformed));
  editor().setStatus(label);
}

export function flipFrameOrSelection(horizontal: boolean): void {
  const region = landSelection();
  const current = currentFrameBitmap();
  if (!current) return;
  const label = horizontal ? 'Flip horizontal' : 'Flip vertical';
  commitPixelEdit(label, [current.frame.id], region && [region], (context) =>
    flipCanvasRegion(context, region, horizontal),
  );
  editor().setStatus(horizontal ? 'Flipped horizontally' : 'Flipped vertically');
}

export function rotateFrameOrSelection(degrees: number): void {
  transformFrameOrSelection('rotate', `rotated ${degrees}°`, (bitmap, pixelMode) =>
    rotateCanvas(bitmap, degrees, pixelMode),
  );
}

export function scaleFrameOrSelection(factor: number): void {
  const { rect, floating } = editor().selection;
  const source = floating?.canvas ?? currentFrameBitmap()?.bitmap;
  if (!source) return;
  const [width, height] = rect && !floating ? [rect.w, rect.h] : [source.width, source.height];
  if (!isPossibleSize(width * factor, height * factor)) {
    editor().setStatus('This can’t get any larger.');
    return;
  }
  transformFrameOrSelection('scale', `scaled ×${factor}`, (bitmap, pixelMode) =>
    scaleCanvas(bitmap, factor, pixelMode),
  );
}

function transformFrameOrSelection(verb: string, done: string, transform: Transform): void {
  endDrag();
  const { selection, setStatus } = editor();
  if (!selection.floating && !selection.rect) {
    transformWholeFrame(`Frame ${done}`, transform);
    return;
  }
  if (!liftSelection()) {
    setStatus(`Make a selection first (M), then ${verb}.`);
    return;
  }
  transformFloating((canvas) => transform(canvas, inPixelMode()));
  setStatus(`Selection ${done} — press Enter to commit`);
}

/** Copies the selected region into the other selected frames, as one step. */
export function propagateRegion(): void {
  const region = landSelection();
  const { project, selectedIndices, setStatus } = editor();
  const current = currentFrameBitmap();
  if (!project || !current || !region) {
    setStatus('Select a region first, then propagate.');
    return;
  }
  const pixels = cropCanvas(current.bitmap, region);
  const others = selectedIndices.flatMap((index) => {
    const frame = project.frames[index];
    return !frame || frame.id === current.frame.id || !FrameBitmapStore.get(frame.id) ? [] : [frame];
  });
  if (others.length === 0) {
    setStatus('Select multiple frames in the timeline first.');
    return;
  }
  const edit = new PixelEdit();
  for (const frame of others) {
    const place = samePlaceIn(frame, region, current.frame);
    edit.paint(frame.id, [place], (context) => {
      context.clearRect(place.x, place.y, place.w, place.h);
      context.drawImage(pixels, place.x, place.y);
    });
  }
  const step = edit.toStep('Propagate region');
  // The step counts the current frame as well: undo then stays there, and the region stays selected.
  if (step) UndoHistory.push({ ...step, frameIds: [...(step.frameIds ?? []), current.frame.id] });
  setStatus(`Region copied into ${others.length} frame(s)`);
}

export function deleteSelectionPixels(): void {
  endDrag();
  const { floating, rect } = editor().selection;
  const current = currentFrameBitmap();
  if (floating) {
    deleteFloatingSelection();
  } else if (rect && current) {
    commitPixelEdit('Delete selection', [current.frame.id], [rect], (context) =>
      context.clearRect(rect.x, rect.y, rect.w, rect.h),
    );
    editor().setSelection(NO_SELECTION);
  }
}

/** `goesOn`: the key is still held. */
export function nudgeSelectionOrFrames(dx: number, dy: number, goesOn = false): void {
  endDrag();
  const { project, selection, selectedIndices, setSelection, setFrameOffset } = editor();
  if (!project) return;
  const { floating } = selection;
  if (floating) setSelection({ floating: { ...floating, x: floating.x + dx, y: floating.y + dy } });
  else setFrameOffset(selectedIndices, dx, dy, goesOn);
}
