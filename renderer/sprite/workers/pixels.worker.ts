import { cleanPixels } from '../cleanup/cleanPixels';
import { detectUpscaleGrid } from '../cleanup/upscaleGrid';
import { canvasToPngBytes } from '../codec/encodeApng';
import type { Bytes } from '../codec/pngChunks';
import { asWords, contextOf, createCanvas, cropCanvas, type FrameCanvas, readPixels } from '../document/canvas';
import { findChangedTiles, type Tiles } from '../document/pixelRecord';
import type { Rect } from '../document/spriteProject';
import type { CleanupSettings } from '../state/cleanupSettings';

export type PixelTask =
  | { kind: 'clean'; bitmap: ImageBitmap; settings: CleanupSettings; area: Rect | null }
  | { kind: 'preview'; bitmap: ImageBitmap; settings: CleanupSettings; area: Rect | null }
  | { kind: 'detect'; bitmap: ImageBitmap }
  | { kind: 'encode'; bitmap: ImageBitmap; areas: readonly Rect[] };

/** What a cleanup changes of a frame; null when it changes nothing. */
export type CleanedPart = { area: Rect; before: Tiles; now: ImageBitmap } | null;

type CleanTask = Extract<PixelTask, { settings: unknown }>;

// Kept from frame to frame: fresh memory for each would take longer than the cleaning.
let canvas: FrameCanvas = createCanvas(1, 1);
let before = new Uint32Array(0);

function draw(bitmap: ImageBitmap, { x, y, w, h }: Rect = { x: 0, y: 0, w: bitmap.width, h: bitmap.height }): void {
  if (canvas.width !== w || canvas.height !== h) canvas = createCanvas(w, h);
  const context = contextOf(canvas);
  context.globalCompositeOperation = 'copy';
  context.drawImage(bitmap, -x, -y);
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

/** Each area as a picture of its own. */
async function encode({ bitmap, areas }: Extract<PixelTask, { kind: 'encode' }>): Promise<void> {
  const pngs: Bytes[] = [];
  for (const area of areas) {
    draw(bitmap, area);
    pngs.push(await canvasToPngBytes(canvas));
  }
  bitmap.close();
  self.postMessage(pngs, { transfer: pngs.map(({ buffer }) => buffer) });
}

self.addEventListener('message', ({ data: task }: MessageEvent<PixelTask>) => {
  if (task.kind === 'encode') {
    encode(task).catch(reportError);
    return;
  }
  if (task.kind === 'detect') {
    self.postMessage(detectUpscaleGrid(read(task.bitmap)));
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
