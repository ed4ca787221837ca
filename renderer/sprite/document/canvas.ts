// Frame bitmaps: surfaces that are off the screen and read often, so they stay in main memory.
import type { Rect } from './spriteProject';

export type FrameCanvas = OffscreenCanvas;
/** Pixels that are only ever drawn elsewhere; workers hand over bitmaps, which the page doesn't have to copy. */
export type FramePixels = FrameCanvas | ImageBitmap;
export type FrameContext = OffscreenCanvasRenderingContext2D;

/** The browser's limits: past them a canvas is silently empty. */
const LONGEST_SIDE = 65_535;
const MOST_PIXELS = 2 ** 28;

export const isPossibleSize = (width: number, height: number): boolean =>
  Math.max(width, height) <= LONGEST_SIDE && width * height <= MOST_PIXELS;

export function contextOf(canvas: FrameCanvas): FrameContext {
  const context = canvas.getContext('2d', { willReadFrequently: true });
  if (!context) throw new Error('This computer has no memory left for another picture.');
  return context;
}

export function createCanvas(width: number, height: number): FrameCanvas {
  const canvas = new OffscreenCanvas(width, height);
  // A canvas without a context can't be copied: a blank frame would fail every export.
  contextOf(canvas);
  return canvas;
}

export function cloneCanvas(canvas: FrameCanvas): FrameCanvas {
  return cropCanvas(canvas, { x: 0, y: 0, w: canvas.width, h: canvas.height });
}

export function cropCanvas(canvas: FramePixels, { x, y, w, h }: Rect): FrameCanvas {
  return paintCanvas(w, h, (context) => context.drawImage(canvas, -x, -y));
}

/** Reads a pixel to flush the drawing: until then the browser keeps every drawn image in memory. */
export function paintCanvas(width: number, height: number, paint: (context: FrameContext) => void): FrameCanvas {
  const canvas = createCanvas(width, height);
  const context = contextOf(canvas);
  paint(context);
  context.getImageData(0, 0, 1, 1);
  return canvas;
}

export function readPixels(canvas: FrameCanvas): ImageData {
  return contextOf(canvas).getImageData(0, 0, canvas.width, canvas.height);
}

/** The rectangle around the values for which `isInside` is true, in a picture of this width. */
function boundsOf({ length }: ArrayLike<unknown>, width: number, isInside: (index: number) => boolean): Rect | null {
  let left = width;
  let right = -1;
  let top = -1;
  let bottom = -1;
  for (let start = 0, y = 0; start < length; start += width, y += 1) {
    let first = 0;
    while (first < width && !isInside(start + first)) first += 1;
    if (first === width) continue;
    let last = width - 1;
    while (!isInside(start + last)) last -= 1;
    if (top < 0) top = y;
    bottom = y;
    if (first < left) left = first;
    if (last > right) right = last;
  }
  return top < 0 ? null : { x: left, y: top, w: right - left + 1, h: bottom - top + 1 };
}

/** One number a pixel: the quick way to see that two are equal. */
export const asWords = ({ data }: { data: Uint8ClampedArray }) =>
  new Uint32Array(data.buffer, data.byteOffset, data.byteLength / 4);

/** Fainter pixels are as good as empty. */
export const VISIBLE_ALPHA = 8;

export function alphaBounds(pixels: ImageData, threshold = VISIBLE_ALPHA): Rect | null {
  const { data, width } = pixels;
  return boundsOf(asWords(pixels), width, (index) => (data[index * 4 + 3] ?? 0) > threshold);
}

/** Around every pixel whose alpha is over the threshold. */
export function alphaBoundingBox(canvas: FrameCanvas, threshold = VISIBLE_ALPHA): Rect | null {
  return alphaBounds(readPixels(canvas), threshold);
}

/** A perceptual hash: the same for frames that look alike. Compare their pixels to be sure. */
export function frameHash(canvas: FrameCanvas): string {
  const small = createCanvas(8, 8);
  const context = contextOf(small);
  context.imageSmoothingEnabled = true;
  context.drawImage(canvas, 0, 0, 8, 8);
  const { data } = context.getImageData(0, 0, 8, 8);
  let hash = '';
  for (let at = 0; at < data.length; at += 4) {
    const [r = 0, g = 0, b = 0, a = 0] = data.subarray(at, at + 4);
    hash += ((r >> 5) * 64 + (g >> 5) * 8 + (b >> 5)).toString(36) + (a >> 6);
  }
  return hash;
}
