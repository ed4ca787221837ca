import { asWords, contextOf, createCanvas, cropCanvas, type FrameCanvas, readPixels } from '../document/canvas';
import { findChangedTiles } from '../document/pixelRecord';
import type { Rect } from '../document/spriteProject';
import type { CleanupSettings } from '../state/cleanupSettings';
import type { FrameChange } from '../state/pixelEdit';
import { askWorker, MOST_PIXELS_AT_ONCE } from '../workers/pixelWorkers';
import { cleanPixels } from './cleanPixels';

export const isLarge = ({ width, height }: FrameCanvas): boolean => width * height > MOST_PIXELS_AT_ONCE;

/** The frame after the stages that are on, as a bitmap of its own. */
export function runCleanupPipeline(bitmap: FrameCanvas, settings: CleanupSettings, area: Rect | null): FrameCanvas {
  const pixels = readPixels(bitmap);
  cleanPixels(pixels, settings, area);
  const canvas = createCanvas(pixels.width, pixels.height);
  contextOf(canvas).putImageData(pixels, 0, 0);
  return canvas;
}

/** null when it changes nothing. */
export function findCleanupChange(
  bitmap: FrameCanvas,
  settings: CleanupSettings,
  area: Rect | null,
): FrameChange | null {
  const cleaned = runCleanupPipeline(bitmap, settings, area);
  const changed = findChangedTiles(asWords(readPixels(bitmap)), asWords(readPixels(cleaned)), bitmap);
  return changed && { ...changed, now: cropCanvas(cleaned, changed.area) };
}

/** The same in a worker; the bitmap is read when one is free. */
export const findCleanupChangeInWorker = (
  bitmap: () => FrameCanvas,
  settings: CleanupSettings,
  area: Rect | null,
): Promise<FrameChange | null> => askWorker({ kind: 'clean', settings, area, bitmap });
