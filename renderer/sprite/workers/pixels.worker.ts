import { cleanPixels } from '../cleanup/cleanPixels';
import { detectUpscaleGrid } from '../cleanup/upscaleGrid';
import { canvasToPngBytes } from '../codec/encodeApng';
import { asWords, contextOf, createCanvas, cropCanvas, type FrameCanvas, readPixels } from '../document/canvas';
import { findChangedTiles, type Tiles } from '../document/pixelRecord';
import type { Rect } from '../document/spriteProject';
import type { CleanupSettings } from '../state/cleanupSettings';

export type PixelTask =
  | { kind: 'clean'; bitmap: ImageBitmap; settings: CleanupSettings; area: Rect | null }
  | { kind: 'preview'; bitmap: ImageBitmap; settings: CleanupSettings; area: Rect | null }
  | { kind: 'detect'; bitmap: ImageBitmap }
  | { kind: 'encode'; bitmap: ImageBitmap };

/** What a cleanup changes of a frame; null when it changes nothing. */
export type CleanedPart = { area: Rect; before: Tiles; now: ImageBitmap } | null;

type CleanTask = Extract<PixelTask, { settings: unknown }>;

// Kept from frame to frame: fresh memory for each would take longer than the cleaning.
let canvas: FrameCanvas = createCanvas(1, 1);
let before = new Uint32Array(0);

function draw(bitmap: ImageBitmap): void {
  if (canvas.width !== bitmap.width || canvas.height !== bitmap.height) {
    canvas = createCanvas(bitmap.width, bitmap.height);
  }
  const context = contextOf(canvas);
  context.globalCompositeOperation = 'copy';
  context.drawImage(bitmap, 0, 0);
}

function read(bitmap: ImageBitmap): ImageData {
  draw(bitmap);
  return readPixels(canvas);
}

function clean({ bitmap, settings, area }: CleanTask): CleanedPart {
  const pixels = read(bitmap);
  const words = asWords(pixels);
  if (before.length !== words.length) before = new Uint32Array(words.length);
  before.set(words);
  cleanPixels(pixels, settings, area);
  const changed = findChangedTiles(before, words, canvas);
  if (!changed) return null;
  contextOf(canvas).putImageData(pixels, 0, 0);
  return { ...changed, now: cropCanvas(canvas, changed.area).transferToImageBitmap() };
}

/** The whole frame as it would be. */
function preview({ bitmap, settings, area }: CleanTask): ImageBitmap {
  const pixels = read(bitmap);
  cleanPixels(pixels, settings, area);
  contextOf(canvas).putImageData(pixels, 0, 0);
  return canvas.transferToImageBitmap();
}

async function encode(bitmap: ImageBitmap): Promise<void> {
  draw(bitmap);
  const png = await canvasToPngBytes(canvas);
  self.postMessage(png, { transfer: [png.buffer] });
}

self.addEventListener('message', ({ data: task }: MessageEvent<PixelTask>) => {
  if (task.kind === 'detect') {
    self.postMessage(detectUpscaleGrid(read(task.bitmap)));
  } else if (task.kind === 'encode') {
    encode(task.bitmap).catch(reportError);
  } else if (task.kind === 'preview') {
    const whole = preview(task);
    self.postMessage(whole, { transfer: [whole] });
  } else {
    const part = clean(task);
    const pixels = [...(part?.before.values() ?? [])].map(({ buffer }) => buffer);
    self.postMessage(part, { transfer: part ? [part.now, ...pixels] : [] });
  }
  task.bitmap.close();
});
