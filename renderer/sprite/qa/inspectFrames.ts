import { alphaBounds, type FrameCanvas, frameHash, readPixels } from '../document/canvas';
import { movedBy } from '../document/contentBox';
import { perVersion } from '../document/perVersion';
import type { Point, Rect, SpriteProject } from '../document/spriteProject';
import { pixelDifference } from './frameDifference';
import { countStrayPixels } from './strayPixels';

export interface InspectedFrame {
  /** Of the bitmap; null where there is none. */
  size: { width: number; height: number } | null;
  strayPixels: number;
  /** Where something is visible, on the animation's canvas. */
  box: Rect | null;
  centre: Point | null;
  /** It shows the same as the frame before. */
  isRepeated: boolean;
}

type ReadPixels = (bitmap: FrameCanvas) => ImageData;

/** Caches the last two frames: neighbours are compared with each other, and each is read once. */
function rememberTwo(): ReadPixels {
  let recent: { bitmap: FrameCanvas; pixels: ImageData }[] = [];
  return (bitmap) => {
    const known = recent.find((read) => read.bitmap === bitmap);
    if (known) return known.pixels;
    const pixels = readPixels(bitmap);
    recent = [...recent.slice(-1), { bitmap, pixels }];
    return pixels;
  };
}

const inspectBitmap = perVersion((bitmap, read: ReadPixels) => {
  const pixels = read(bitmap);
  const { width, height } = bitmap;
  return {
    bitmap,
    size: { width, height },
    strayPixels: countStrayPixels(pixels),
    box: alphaBounds(pixels),
    hash: frameHash(bitmap),
  };
});

/** Pauses after each frame: many large ones take a while. */
export function* inspectFrames({ frames }: SpriteProject): Generator<undefined, InspectedFrame[]> {
  const read = rememberTwo();
  const inspected: InspectedFrame[] = [];
  let before: ReturnType<typeof inspectBitmap> = null;
  for (const { id, offset } of frames) {
    const found = inspectBitmap(id, read);
    const box = movedBy(found?.box ?? null, offset);
    inspected.push({
      size: found?.size ?? null,
      strayPixels: found?.strayPixels ?? 0,
      box,
      centre: box && { x: box.x + box.w / 2, y: box.y + box.h / 2 },
      isRepeated:
        found !== null && found.hash === before?.hash && pixelDifference(read(before.bitmap), read(found.bitmap)) < 0.5,
    });
    before = found;
    yield;
  }
  return inspected;
}
