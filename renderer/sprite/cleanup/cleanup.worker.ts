import { boundsOf, contextOf, createCanvas, cropCanvas, type FrameCanvas, readPixels } from '../document/canvas';
import type { Rect } from '../document/spriteProject';
import type { CleanupSettings } from '../state/cleanupSettings';
import { cleanPixels } from './cleanPixels';
import { wordsOf } from './pixelBuffer';
import { detectUpscaleGrid } from './upscaleGrid';

export type CleanupTask =
  | { kind: 'clean' | 'preview'; bitmap: ImageBitmap; settings: CleanupSettings; area: Rect | null }
  | { kind: 'detect'; bitmap: ImageBitmap };

/** What a cleanup changes of a frame, as it was and as it is; null when it changes nothing. */
export type CleanedPart = { area: Rect; old: ImageBitmap; now: ImageBitmap } | null;

type CleanTask = Exclude<CleanupTask, { kind: 'detect' }>;

// Kept from frame to frame: fresh memory for each would take longer than the cleaning.
let canvas: FrameCanvas = createCanvas(1, 1);
let before = new Uint32Array(0);

function read(bitmap: ImageBitmap): ImageData {
  if (canvas.width !== bitmap.width || canvas.height !== bitmap.height) {
    canvas = createCanvas(bitmap.width, bitmap.height);
  }
  const context = contextOf(canvas);
  context.globalCompositeOperation = 'copy';
  context.drawImage(bitmap, 0, 0);
  return readPixels(canvas);
}

function clean({ bitmap, settings, area }: CleanTask): CleanedPart {
  const pixels = read(bitmap);
  const words = wordsOf(pixels);
  if (before.length !== words.length) before = new Uint32Array(words.length);
  before.set(words);
  cleanPixels(pixels, settings, area);
  const changed = boundsOf(words, canvas.width, (index) => words[index] !== before[index]);
  if (!changed) return null;
  contextOf(canvas).putImageData(pixels, 0, 0);
  const [old, now] = [bitmap, canvas].map((whole) => cropCanvas(whole, changed).transferToImageBitmap());
  return old && now ? { area: changed, old, now } : null;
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
    self.postMessage(part, { transfer: part ? [part.old, part.now] : [] });
  }
  task.bitmap.close();
});
