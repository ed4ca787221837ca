import { contextOf, type FrameContext, type FramePixels } from '../document/canvas';
import { FrameBitmapStore } from '../document/frameBitmapStore';
import { around, PixelRecord, type Tiles } from '../document/pixelRecord';
import type { Rect } from '../document/spriteProject';
import { SpriteEditorStore } from './spriteEditorStore';
import { UndoHistory, type UndoStep } from './undoHistory';

/** A change that was computed on a copy of the frame. */
export interface FrameChange {
  area: Rect;
  now: FramePixels;
  before: Tiles;
}

/**
 * The one way to change pixels of the open animation, from the first to the last for a stroke or a move. It remembers what
 * it paints over, and becomes one step.
 */
export class PixelEdit {
  private readonly records = new Map<string, PixelRecord>();

  /** Draws into a frame, and only into these areas; without any, everywhere. */
  paint(frameId: string, areas: readonly Rect[] | null, draw: (context: FrameContext) => void): void {
    const canvas = FrameBitmapStore.get(frameId);
    if (!canvas) return;
    const record = this.records.get(frameId) ?? new PixelRecord(canvas);
    this.records.set(frameId, record);
    const painted = areas ?? [{ x: 0, y: 0, w: canvas.width, h: canvas.height }];
    for (const area of painted) record.remember(area);
    draw(contextOf(canvas));
    SpriteEditorStore.getState().touchBitmap(frameId, around(painted));
  }

  /** For a frame that it hasn't painted into. */
  replace(frameId: string, { area, now, before }: FrameChange): void {
    const canvas = FrameBitmapStore.get(frameId);
    if (!canvas) return;
    this.records.set(frameId, new PixelRecord(canvas, before));
    const context = contextOf(canvas);
    context.clearRect(area.x, area.y, area.w, area.h);
    context.drawImage(now, area.x, area.y);
    SpriteEditorStore.getState().touchBitmap(frameId, area);
  }

  /** null when no pixel has changed. Nothing may be painted with it afterwards. */
  toStep(label: string): UndoStep | null {
    const records = [...this.records].filter(([, record]) => record.keepChanges());
    if (records.length === 0) return null;
    const exchange = () => {
      for (const [frameId, record] of records) {
        SpriteEditorStore.getState().touchBitmap(frameId, record.exchange());
      }
    };
    return {
      label,
      undo: exchange,
      redo: exchange,
      bytes: () => records.reduce((sum, [, { bytes }]) => sum + bytes, 0),
      frameIds: records.map(([frameId]) => frameId),
    };
  }

  /** Says whether there is something to undo. */
  commit(label: string): boolean {
    const step = this.toStep(label);
    if (step) UndoHistory.push(step);
    return step !== null;
  }
}

/** Paints the same into some frames, as one step. */
export function commitPixelEdit(
  label: string,
  frameIds: readonly string[],
  areas: readonly Rect[] | null,
  draw: (context: FrameContext) => void,
): void {
  const edit = new PixelEdit();
  for (const frameId of frameIds) edit.paint(frameId, areas, draw);
  edit.commit(label);
}
