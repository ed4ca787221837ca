import { cloneCanvas, contextOf, type FrameCanvas } from '../document/canvas';
import { FrameBitmapStore } from '../document/frameBitmapStore';
import { NO_SELECTION, SpriteEditorStore, type SpriteSelection } from './spriteEditorStore';

const toPixel = (value: number) => Math.floor(value + 0.5);

export function pasteFloating(target: FrameCanvas, { canvas, x, y }: NonNullable<SpriteSelection['floating']>): void {
  contextOf(target).drawImage(canvas, toPixel(x), toPixel(y));
}

/** Puts the pixels that are being moved into their frame, as one step. Files are written after it: without, they'd have a hole. */
export function commitFloatingSelection(): void {
  const { project, currentIndex, selection, commitPixelEdit, setSelection } = SpriteEditorStore.getState();
  const frame = project?.frames[currentIndex];
  const bitmap = frame && FrameBitmapStore.get(frame.id);
  if (!bitmap || !selection.floating) return;
  const before = cloneCanvas(bitmap);
  pasteFloating(bitmap, selection.floating);
  commitPixelEdit(frame.id, 'Move selection', before);
  setSelection(NO_SELECTION);
}
