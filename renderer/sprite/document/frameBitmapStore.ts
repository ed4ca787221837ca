import { cloneCanvas, createCanvas, type FrameCanvas } from './canvas';

const bitmaps = new Map<string, FrameCanvas>();
const versions = new Map<string, number>();

/**
 * The pixels of the open animation's frames, by frame id. Tools paint into a bitmap in place and then `touch` it: views
 * draw a frame anew when its version changes. Versions begin again after `clear`, and an opened archive brings back old
 * ids: a cache needs the canvas itself in its key as well.
 *
 * A frame that is deleted keeps its bitmap, since undo may bring it back.
 */
export const FrameBitmapStore = {
  get: (id: string): FrameCanvas | undefined => bitmaps.get(id),

  set(id: string, canvas: FrameCanvas): void {
    bitmaps.set(id, canvas);
    FrameBitmapStore.touch(id);
  },

  /** The frame's bitmap; a new transparent one where there is none. */
  ensure(id: string, width: number, height: number): FrameCanvas {
    const stored = bitmaps.get(id);
    if (stored) return stored;
    const canvas = createCanvas(width, height);
    FrameBitmapStore.set(id, canvas);
    return canvas;
  },

  clone(from: string, to: string): void {
    const canvas = bitmaps.get(from);
    if (canvas) FrameBitmapStore.set(to, cloneCanvas(canvas));
  },

  delete(id: string): void {
    bitmaps.delete(id);
    versions.delete(id);
  },

  /** After painting into the bitmap. */
  touch(id: string): void {
    versions.set(id, (versions.get(id) ?? 0) + 1);
  },

  version: (id: string): number => versions.get(id) ?? 0,

  clear(): void {
    bitmaps.clear();
    versions.clear();
  },
};
