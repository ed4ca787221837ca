/*
 * Does cleanup work off the page's thread. Each message brings a bitmap and asks for the changed
 * part of the cleaned frame, for the whole cleaned frame, or for the upscale grid. All of them
 * read the bitmap through one canvas kept between messages; that works because a message is
 * handled to its end without waiting, so two tasks never use the canvas at the same time.
 */
import { asWords, contextOf, createCanvas, cropCanvas, type FrameCanvas, readPixels } from '../document/canvas';
import { findChangedTiles, type Tiles } from '../document/pixelRecord';
import type { Rect } from '../document/spriteProject';
import type { CleanupSettings } from '../state/cleanupSettings';
import { cleanPixels } from './cleanPixels';
import { detectUpscaleGrid } from './upscaleGrid';

export type CleanupTask =
  | { kind: 'clean' | 'preview'; bitmap: ImageBitmap; settings: CleanupSettings; area: Rect | null }
  | { kind: 'detect'; bitmap: ImageBitmap };

/** What a cleanup changes of a frame; null when it changes nothing. */
export type CleanedPart = { area: Rect; before: Tiles; now: ImageBitmap } | null;

type CleanTask = Exclude<CleanupTask, { kind: 'detect' }>;

// Kept from frame to frame: fresh memory for each would take longer than the cleaning.
let canvas: FrameCanvas = createCanvas(1, 1);
let before = new Uint32Array(0);

function read(bitmap: ImageBitmap): ImageData {
  if (canvas.width !== bitmap.width || canvas.height !== bitmap.height) {
    canvas = createCanvas(bitmap.width, bitmap.height);
  }
  const context = contextOf(canvas);
  // Replaces what the canvas held. Drawn the usual way, the previous frame would show through
  // wherever this one is transparent.
  context.globalCompositeOperation = 'copy';
  context.drawImage(bitmap, 0, 0);
  return readPixels(canvas);
}

function clean({ bitmap, settings, area }: CleanTask): CleanedPart {
  const pixels = read(bitmap);
  const words = asWords(pixels);
  if (before.length !== words.length) before = new Uint32Array(words.length);
  // cleanPixels works in place, so the old words are saved first for the comparison afterwards.
  before.set(words);
  cleanPixels(pixels, settings, area);
  const changed = findChangedTiles(before, words, canvas);
  if (!changed) return null;
  // Until here the canvas still holds the uncleaned frame, and the crop is taken from the canvas.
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

self.addEventListener('message', ({ data: task }: MessageEvent<CleanupTask>) => {
  if (task.kind === 'detect') {
    self.postMessage(detectUpscaleGrid(read(task.bitmap)));
  } else if (task.kind === 'preview') {
    const whole = preview(task);
    self.postMessage(whole, { transfer: [whole] });
  } else {
    const part = clean(task);
    // The buffers of the old tiles are handed over along with the bitmap instead of being copied.
    // With no change the list is empty and null is sent.
    const pixels = [...(part?.before.values() ?? [])].map(({ buffer }) => buffer);
    self.postMessage(part, { transfer: part ? [part.now, ...pixels] : [] });
  }
  task.bitmap.close();
});
