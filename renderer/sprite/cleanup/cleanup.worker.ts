import { boundsOf, contextOf, createCanvas, cropCanvas, readPixels } from '../document/canvas';
import type { Rect } from '../document/spriteProject';
import type { CleanupSettings } from '../state/cleanupSettings';
import { cleanPixels } from './cleanPixels';
import { wordsOf } from './pixelBuffer';
import { detectUpscaleGrid } from './upscaleGrid';

export type CleanupTask =
  | { kind: 'clean'; bitmap: ImageBitmap; settings: CleanupSettings; area: Rect | null }
  | { kind: 'detect'; bitmap: ImageBitmap };

/** What a cleanup changes of a frame; null when it changes nothing. */
export type CleanedPart = { area: Rect; now: ImageBitmap } | null;

function clean({ bitmap, settings, area }: Extract<CleanupTask, { kind: 'clean' }>): CleanedPart {
  const canvas = drawn(bitmap);
  const pixels = readPixels(canvas);
  const before = wordsOf(pixels).slice();
  cleanPixels(pixels, settings, area);
  contextOf(canvas).putImageData(pixels, 0, 0);
  // As the canvas keeps them: faint colours lose a little in it.
  const after = wordsOf(readPixels(canvas));
  const changed = boundsOf(after, canvas.width, (index) => after[index] !== before[index]);
  return changed && { area: changed, now: cropCanvas(canvas, changed).transferToImageBitmap() };
}

function drawn(bitmap: ImageBitmap) {
  const canvas = createCanvas(bitmap.width, bitmap.height);
  contextOf(canvas).drawImage(bitmap, 0, 0);
  bitmap.close();
  return canvas;
}

self.addEventListener('message', ({ data: task }: MessageEvent<CleanupTask>) => {
  if (task.kind === 'detect') {
    self.postMessage(detectUpscaleGrid(readPixels(drawn(task.bitmap))));
    return;
  }
  const part = clean(task);
  self.postMessage(part, { transfer: part ? [part.now] : [] });
});
