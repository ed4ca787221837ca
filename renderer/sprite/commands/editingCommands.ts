// What acts on the current frame's pixels, or on its selection, without a drag on the stage.
import { cloneCanvas, contextOf, cropCanvas, type FrameCanvas } from '../document/canvas';
import { FrameBitmapStore } from '../document/frameBitmapStore';
import type { SpriteFrame } from '../document/spriteProject';
import { endDrag } from '../state/dragInProgress';
import { commitFloatingSelection, keepSelectionWithStep } from '../state/floatingSelection';
import { commitPixelEdits, NO_SELECTION, SpriteEditorStore } from '../state/spriteEditorStore';
import { cutCanvasRegion, drawCentred, flipCanvasRegion, rotateCanvas, scaleCanvas, toWhole } from './canvasTransforms';

const editor = () => SpriteEditorStore.getState();
const inPixelMode = () => editor().project?.mode === 'pixel';

export function currentFrameBitmap(): { frame: SpriteFrame; bitmap: FrameCanvas } | null {
  const { project, currentIndex } = editor();
  const frame = project?.frames[currentIndex];
  const bitmap = frame && FrameBitmapStore.get(frame.id);
  return bitmap ? { frame, bitmap } : null;
}

type Transform = (bitmap: FrameCanvas, pixelMode: boolean) => FrameCanvas;

function transformWholeFrame(label: string, transform: Transform): void {
  const current = currentFrameBitmap();
  if (!current) return;
  const before = cloneCanvas(current.bitmap);
  drawCentred(current.bitmap, transform(before, inPixelMode()));
  editor().commitPixelEdit(current.frame.id, label, before);
  editor().setStatus(label);
}

export function flipFrameOrSelection(horizontal: boolean): void {
  const { floating, rect } = editor().selection;
  // Pixels that were moved are flipped where they are put down.
  const region = floating
    ? { x: toWhole(floating.x), y: toWhole(floating.y), w: floating.canvas.width, h: floating.canvas.height }
    : rect;
  commitFloatingSelection();
  const current = currentFrameBitmap();
  if (!current) return;
  const before = cloneCanvas(current.bitmap);
  flipCanvasRegion(current.bitmap, region, horizontal);
  editor().commitPixelEdit(current.frame.id, horizontal ? 'Flip horizontal' : 'Flip vertical', before);
  editor().setStatus(horizontal ? 'Flipped horizontally' : 'Flipped vertically');
}

export function rotateFrameOrSelection(degrees: number): void {
  transformFrameOrSelection('rotate', `rotated ${degrees}°`, (bitmap, pixelMode) =>
    rotateCanvas(bitmap, degrees, pixelMode),
  );
}

export function scaleFrameOrSelection(factor: number): void {
  transformFrameOrSelection('scale', `scaled ×${factor}`, (bitmap, pixelMode) =>
    scaleCanvas(bitmap, factor, pixelMode),
  );
}

function transformFrameOrSelection(verb: string, done: string, transform: Transform): void {
  endDrag();
  const { selection, setStatus, setSelection } = editor();
  if (!selection.floating && !selection.rect) {
    transformWholeFrame(`Frame ${done}`, transform);
    return;
  }
  const lifted = liftSelection() ? editor().selection.floating : null;
  if (!lifted) {
    setStatus(`Make a selection first (M), then ${verb}.`);
    return;
  }
  const canvas = transform(lifted.canvas, inPixelMode());
  const recentre = (at: number, old: number, now: number) => toWhole(at + old / 2 - now / 2);
  setSelection({
    floating: {
      canvas,
      x: recentre(lifted.x, lifted.canvas.width, canvas.width),
      y: recentre(lifted.y, lifted.canvas.height, canvas.height),
    },
  });
  setStatus(`Selection ${done} — press Enter to commit`);
}

/** Copies the selected region into the other selected frames, as one step. */
export function propagateRegion(): void {
  endDrag();
  const { project, selection, selectedIndices, setStatus } = editor();
  const current = currentFrameBitmap();
  const region = selection.rect;
  if (!project || !current || !region) {
    setStatus('Select a region first, then propagate.');
    return;
  }
  const pixels = cropCanvas(current.bitmap, region);
  const edits = selectedIndices.flatMap((index) => {
    const frame = project.frames[index];
    const bitmap = frame && FrameBitmapStore.get(frame.id);
    if (!bitmap || frame.id === current.frame.id) return [];
    const before = cloneCanvas(bitmap);
    const context = contextOf(bitmap);
    context.clearRect(region.x, region.y, region.w, region.h);
    context.drawImage(pixels, region.x, region.y);
    return [{ frameId: frame.id, before }];
  });
  commitPixelEdits('Propagate region', edits);
  setStatus(
    edits.length > 0 ? `Region copied into ${edits.length} frame(s)` : 'Select multiple frames in the timeline first.',
  );
}

/** Turns the marquee's pixels into a floating selection; says whether there is one now. */
export function liftSelection(): boolean {
  const { selection, commitPixelEdit, setSelection } = editor();
  if (selection.floating) return true;
  const current = currentFrameBitmap();
  if (!current || !selection.rect) return false;
  const { x, y } = selection.rect;
  const before = cloneCanvas(current.bitmap);
  const canvas = cutCanvasRegion(current.bitmap, selection.rect);
  commitPixelEdit(current.frame.id, 'Lift selection', before);
  const lifted = { rect: selection.rect, floating: { canvas, x, y } };
  keepSelectionWithStep(current.frame.id, selection, lifted);
  setSelection(lifted);
  return true;
}

export function deleteSelectionPixels(): void {
  endDrag();
  const { selection, commitPixelEdit, setSelection } = editor();
  const current = currentFrameBitmap();
  if (!current) return;
  if (!selection.floating && selection.rect) {
    const before = cloneCanvas(current.bitmap);
    cutCanvasRegion(current.bitmap, selection.rect);
    commitPixelEdit(current.frame.id, 'Delete selection', before);
  }
  setSelection(NO_SELECTION);
}

export function nudgeSelectionOrFrames(dx: number, dy: number): void {
  endDrag();
  const { project, selection, selectedIndices, setSelection, setFrameOffset } = editor();
  if (!project) return;
  const { floating } = selection;
  if (floating) setSelection({ floating: { ...floating, x: floating.x + dx, y: floating.y + dy } });
  else setFrameOffset(selectedIndices, dx, dy);
}
