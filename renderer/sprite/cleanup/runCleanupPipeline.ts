import { contextOf, createCanvas, type FrameCanvas, readPixels } from '../document/canvas';
import type { Rect } from '../document/spriteProject';
import type { CleanupSettings } from '../state/cleanupSettings';
import { cleanPixels } from './cleanPixels';
import { askWorker, MOST_PIXELS_AT_ONCE } from './cleanupWorkers';
import type { PixelBuffer } from './pixelBuffer';

export const isLarge = ({ width, height }: FrameCanvas): boolean => width * height > MOST_PIXELS_AT_ONCE;

/** The frame after the stages that are on, as a bitmap of its own. */
export function runCleanupPipeline(bitmap: FrameCanvas, settings: CleanupSettings, area: Rect | null): FrameCanvas {
  const pixels = readPixels(bitmap);
  cleanPixels(pixels, settings, area);
  return canvasOf(pixels);
}

/** The same in a worker; the bitmap is read when one is free. */
export async function runCleanupInWorker(
  bitmap: () => FrameCanvas,
  settings: CleanupSettings,
  area: Rect | null,
): Promise<FrameCanvas> {
  return canvasOf(
    await askWorker(() => {
      const { data, width, height } = readPixels(bitmap());
      return { kind: 'clean', pixels: { data, width, height }, settings, area };
    }),
  );
}

function canvasOf({ data, width, height }: PixelBuffer): FrameCanvas {
  const canvas = createCanvas(width, height);
  contextOf(canvas).putImageData(new ImageData(data as Uint8ClampedArray<ArrayBuffer>, width, height), 0, 0);
  return canvas;
}
