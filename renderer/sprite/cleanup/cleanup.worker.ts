import type { Rect } from '../document/spriteProject';
import type { CleanupSettings } from '../state/cleanupSettings';
import { cleanPixels } from './cleanPixels';
import type { PixelBuffer } from './pixelBuffer';
import { detectUpscaleGrid } from './upscaleGrid';

export type CleanupTask =
  | { kind: 'clean'; pixels: PixelBuffer; settings: CleanupSettings; area: Rect | null }
  | { kind: 'detect'; pixels: PixelBuffer };

self.addEventListener('message', ({ data: task }: MessageEvent<CleanupTask>) => {
  if (task.kind === 'detect') {
    self.postMessage(detectUpscaleGrid(task.pixels));
    return;
  }
  cleanPixels(task.pixels, task.settings, task.area);
  self.postMessage(task.pixels, { transfer: [task.pixels.data.buffer] });
});
