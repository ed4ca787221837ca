// The selected pixels while they are moved: from their frame, turned and scaled on the way, to where they come down. All of
// it is one step.
import { cropCanvas, type FrameCanvas, type FrameContext } from '../document/canvas';
import { FrameBitmapStore } from '../document/frameBitmapStore';
import type { Rect, SpriteFrame } from '../document/spriteProject';
import { PixelEdit } from '../state/pixelEdit';
import { NO_SELECTION, SpriteEditorStore, type SpriteSelection } from '../state/spriteEditorStore';
import { UndoHistory } from '../state/undoHistory';
import { endDrag, floatUntil, settle } from '../state/unfinishedWork';
import { toWhole } from './canvasTransforms';

type Floating = NonNullable<SpriteSelection['floating']>;

const editor = () => SpriteEditorStore.getState();

/** What the step will be called. */
export const MOVE_SELECTION = 'Move selection';

export function currentFrameBitmap(): { frame: SpriteFrame; bitmap: FrameCanvas } | null {
  const { project, currentIndex } = editor();
  const frame = project?.frames[currentIndex];
  const bitmap = frame && FrameBitmapStore.get(frame.id);
  return bitmap ? { frame, bitmap } : null;
}

export const landingOf = ({ canvas, x, y }: Floating): Rect => ({
  x: toWhole(x),
  y: toWhole(y),
  w: canvas.width,
  h: canvas.height,
});

export function pasteFloating(context: FrameContext, floating: Floating): void {
  const { x, y } = landingOf(floating);
  context.drawImage(floating.canvas, x, y);
}

/** Turns the marquee's pixels into a floating selection; says whether there is one now. */
export function liftSelection(): boolean {
  const { selection, setSelection } = editor();
  if (selection.floating) return true;
  const current = currentFrameBitmap();
  const { rect } = selection;
  if (!current || !rect) return false;
  const frameId = current.frame.id;
  const edit = new PixelEdit();
  const canvas = cropCanvas(current.bitmap, rect);
  edit.paint(frameId, [rect], (context) => context.clearRect(rect.x, rect.y, rect.w, rect.h));
  setSelection({ floating: { frameId, canvas, x: rect.x, y: rect.y, drift: { x: 0, y: 0 }, edit } });
  floatUntil(commitFloatingSelection);
  return true;
}

/** Pastes the floating pixels where they are now. */
function commitFloatingSelection(): void {
  const { floating } = editor().selection;
  floating?.edit.paint(floating.frameId, [landingOf(floating)], (context) => pasteFloating(context, floating));
  endMove(MOVE_SELECTION);
}

/** The pixels stay cut out of their frame. */
export function deleteFloatingSelection(): void {
  endDrag();
  endMove('Delete selection');
}

function endMove(label: string): void {
  const { selection, setSelection } = editor();
  const { floating, rect } = selection;
  floatUntil(null);
  setSelection(NO_SELECTION);
  const step = floating?.edit.toStep(label);
  // Lifted and put back where they were: nothing to undo.
  if (!floating || !step) return;
  const select = (selected: Partial<SpriteSelection>) => {
    if (currentFrameBitmap()?.frame.id === floating.frameId) setSelection(selected);
  };
  UndoHistory.push({
    ...step,
    undo: () => {
      step.undo();
      // The pixels are back in their place, selected for another try.
      select({ rect });
    },
    redo: () => {
      step.redo();
      select(NO_SELECTION);
    },
  });
}

/** For what acts on the selected area: pixels that float are put down first, and stay selected there. */
export function landSelection(): Rect | null {
  endDrag();
  const { floating, rect } = editor().selection;
  if (!floating) return rect;
  const landing = landingOf(floating);
  settle();
  editor().setSelection({ rect: landing });
  return landing;
}

/** Where another frame's bitmap has what people see in the same place: frames may have been moved. */
export const samePlaceIn = ({ offset }: SpriteFrame, region: Rect, from: SpriteFrame): Rect => ({
  ...region,
  x: region.x + from.offset.x - offset.x,
  y: region.y + from.offset.y - offset.y,
});

/** Keeps the centre in its place, however often the pixels are rotated. */
export function transformFloating(transform: (canvas: FrameCanvas) => FrameCanvas): void {
  const { floating } = editor().selection;
  if (!floating) return;
  const canvas = transform(floating.canvas);
  const place = (at: number, drift: number, before: number, now: number) => {
    const middle = at + before / 2 + drift;
    const start = toWhole(middle - now / 2);
    return { start, drift: middle - now / 2 - start };
  };
  const x = place(floating.x, floating.drift.x, floating.canvas.width, canvas.width);
  const y = place(floating.y, floating.drift.y, floating.canvas.height, canvas.height);
  editor().setSelection({
    floating: { ...floating, canvas, x: x.start, y: y.start, drift: { x: x.drift, y: y.drift } },
  });
}
