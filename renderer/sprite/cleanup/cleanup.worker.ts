import { boundsOf, contextOf, createCanvas, cropCanvas, readPixels } from '../document/canvas';
import type { Rect } from '../document/spriteProject';
import type { CleanupSettings } from '../state/cleanupSettings';
import { cleanPixels } from './cleanPixels';
import { wordsOf } from './pixelBuffer';
import { detectUpscaleGrid, type UpscaleGrid } from './upscaleGrid';

export type CleanupTask =
  | { kind: 'clean' | 'preview'; bitmap: ImageBitmap; settings: CleanupSettings; area: Rect | null }
  | { kind: 'detect'; bitmap: ImageBitmap };

/** What a cleanup changes of a frame, as it was and as it is; null when it changes nothing. */
export type CleanedPart = { area: Rect; old: ImageBitmap; now: ImageBitmap } | null;

type CleanTask = Exclude<CleanupTask, { kind: 'detect' }>;

function clean({ bitmap, settings, area }: CleanTask): CleanedPart {
  const canvas = createCanvas(bitmap.width, bitmap.height);
  contextOf(canvas).drawImage(bitmap, 0, 0);
  const pixels = readPixels(canvas);
  const before = wordsOf(pixels).slice();
  cleanPixels(pixels, settings, area);
  contextOf(canvas).putImageData(pixels, 0, 0);
  // As the canvas keeps them: faint colours lose a little in it.
  const after = wordsOf(readPixels(canvas));
  const changed = boundsOf(after, canvas.width, (index) => after[index] !== before[index]);
  const [old, now] = [bitmap, canvas].map((whole) => changed && cropCanvas(whole, changed).transferToImageBitmap());
  return changed && old && now ? { area: changed, old, now } : null;
}

/** The whole frame as it would be. */
function preview({ bitmap, settings, area }: CleanTask): ImageBitmap {
  const canvas = createCanvas(bitmap.width, bitmap.height);
  contextOf(canvas).drawImage(bitmap, 0, 0);
  const pixels = readPixels(canvas);
  cleanPixels(pixels, settings, area);
  contextOf(canvas).putImageData(pixels, 0, 0);
  return canvas.transferToImageBitmap();
}

function detect({ bitmap }: Extract<CleanupTask, { kind: 'detect' }>): UpscaleGrid {
  const canvas = createCanvas(bitmap.width, bitmap.height);
  contextOf(canvas).drawImage(bitmap, 0, 0);
  return detectUpscaleGrid(readPixels(canvas));
}

self.addEventListener('message', ({ data: task }: MessageEvent<CleanupTask>) => {
  if (task.kind === 'detect') {
    self.postMessage(detect(task));
  } else if (task.kind === 'preview') {
    const whole = preview(task);
    self.postMessage(whole, { transfer: [whole] });
  } else {
    const part = clean(task);
    self.postMessage(part, { transfer: part ? [part.old, part.now] : [] });
  }
  task.bitmap.close();
});
