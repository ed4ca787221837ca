import { cloneCanvas, createCanvas, type FrameCanvas } from './canvas';
import { finishPainting } from './latePainting';
import type { Rect } from './spriteProject';

export interface FrameBitmap {
  readonly canvas: FrameCanvas;
  version: number;
  /** By position. */
  blocks: Map<string, Block>;
}

interface Block {
  area: Rect;
  /** The bitmap's version when this block last changed. */
  version: number;
}

const BLOCK_SIDE = 512;

const bitmaps = new Map<string, FrameBitmap>();

function* blocksIn({ x, y, w, h }: Rect, { width, height }: FrameCanvas): Generator<Rect> {
  const first = (at: number) => Math.max(0, Math.floor(at / BLOCK_SIDE) * BLOCK_SIDE);
  for (let top = first(y); top < Math.min(height, y + h); top += BLOCK_SIDE) {
    for (let left = first(x); left < Math.min(width, x + w); left += BLOCK_SIDE) {
      yield { x: left, y: top, w: Math.min(BLOCK_SIDE, width - left), h: Math.min(BLOCK_SIDE, height - top) };
    }
  }
}

/**
 * The pixels of the open animation's frames, by frame id. Whoever changes them does so with a `PixelEdit`; views draw a
 * frame anew when its version changes. Versions begin again after `clear`, and an opened archive brings back old ids: a
 * cache needs the canvas itself in its key as well.
 */
export const FrameBitmapStore = {
  get(id: string): FrameCanvas | undefined {
    const bitmap = bitmaps.get(id);
    return bitmap && finishPainting(bitmap.canvas);
  },

  /** Without what `latePainting.ts` has still to paint. */
  getUnfinished: (id: string): FrameCanvas | undefined => bitmaps.get(id)?.canvas,

  set(id: string, canvas: FrameCanvas): void {
    bitmaps.set(id, { canvas, version: FrameBitmapStore.version(id), blocks: new Map() });
    FrameBitmapStore.touch(id);
  },

  /** The frame's bitmap; a new transparent one where there is none. */
  ensure(id: string, width: number, height: number): FrameCanvas {
    const stored = FrameBitmapStore.get(id);
    if (stored) return stored;
    const canvas = createCanvas(width, height);
    FrameBitmapStore.set(id, canvas);
    return canvas;
  },

  clone(from: string, to: string): void {
    const canvas = FrameBitmapStore.get(from);
    if (canvas) FrameBitmapStore.set(to, cloneCanvas(canvas));
  },

  /** Returns the bitmap, which undo keeps for `restore`. */
  delete(id: string): FrameBitmap | undefined {
    const bitmap = bitmaps.get(id);
    bitmaps.delete(id);
    return bitmap;
  },

  restore: (id: string, bitmap: FrameBitmap): void => void bitmaps.set(id, bitmap),

  /** After painting into the bitmap, anywhere or only in this area. */
  touch(id: string, painted?: Rect): void {
    const bitmap = bitmaps.get(id);
    if (!bitmap) return;
    const { canvas, blocks } = bitmap;
    bitmap.version += 1;
    for (const area of blocksIn(painted ?? { x: 0, y: 0, w: canvas.width, h: canvas.height }, canvas)) {
      blocks.set(`${area.x},${area.y}`, { area, version: bitmap.version });
    }
  },

  version: (id: string): number => bitmaps.get(id)?.version ?? 0,

  /** The whole bitmap in parts, so that a copy of a large one takes over only what has changed. */
  blocks: (id: string): Block[] => [...(bitmaps.get(id)?.blocks.values() ?? [])],

  clear: (): void => bitmaps.clear(),
};
