import { cloneCanvas, contextOf, type FrameCanvas } from '../document/canvas';
import { FrameBitmapStore } from '../document/frameBitmapStore';
import { endDrag } from './dragInProgress';
import { NO_SELECTION, SpriteEditorStore, type SpriteSelection } from './spriteEditorStore';
import { UndoHistory } from './undoHistory';

const toPixel = (value: number) => Math.floor(value + 0.5);

export function pasteFloating(target: FrameCanvas, { canvas, x, y }: NonNullable<SpriteSelection['floating']>): void {
  contextOf(target).drawImage(canvas, toPixel(x), toPixel(y));
}

/**
 * The newest step took pixels out of the frame or put them back: undo and redo bring the selection along, or the pixels
 * would be nowhere, or twice.
 */
export function keepSelectionWithStep(frameId: string, before: SpriteSelection, after: SpriteSelection): void {
  const show = (selection: SpriteSelection) => {
    const { project, currentIndex, setSelection } = SpriteEditorStore.getState();
    if (project?.frames[currentIndex]?.id === frameId) setSelection(selection);
  };
  UndoHistory.amend((step) => ({
    ...step,
    undo: () => {
      step.undo();
      show(before);
    },
    redo: () => {
      step.redo();
      show(after);
    },
  }));
}

/** Puts the pixels that are being moved into their frame, as one step. Files are written after it: without, they'd have a hole. */
export function commitFloatingSelection(): void {
  endDrag();
  const { project, currentIndex, selection, commitPixelEdit, setSelection } = SpriteEditorStore.getState();
  const frame = project?.frames[currentIndex];
  const bitmap = frame && FrameBitmapStore.get(frame.id);
  if (!bitmap || !selection.floating) return;
  const before = cloneCanvas(bitmap);
  pasteFloating(bitmap, selection.floating);
  commitPixelEdit(frame.id, 'Move selection', before);
  keepSelectionWithStep(frame.id, selection, NO_SELECTION);
  setSelection(NO_SELECTION);
}

/** For everybody who turns to a frame: pixels that are being moved stay in theirs, or it would keep a hole. */
export function showFrame(index: number): void {
  commitFloatingSelection();
  SpriteEditorStore.getState().setCurrentIndex(index);
}
