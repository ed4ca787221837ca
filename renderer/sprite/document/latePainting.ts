// Deferred painting: a bitmap gets its changes when its pixels are asked for, or soon after in the background. Else an
// undo of a hundred frames would halt the page, though people see a few of them.
import type { FrameCanvas } from './canvas';

/** What is still to be painted, by bitmap, in order. */
const due = new Map<FrameCanvas, (() => void)[]>();
const AT_ONCE_MS = 3;
/** Leaves time to show the frames that are in view. */
const FIRST_AFTER_MS = 50;
const TRY_AGAIN_AFTER_MS = 1000;
let painting: Promise<void> = Promise.resolve();

/** Whoever reads the bitmap or paints into it calls `finishPainting` before. */
export function paintLater(canvas: FrameCanvas, paint: () => void): void {
  if (due.size === 0) painting = paintBitByBit();
  const paints = due.get(canvas);
  if (paints) paints.push(paint);
  else due.set(canvas, [paint]);
}

export function finishPainting(canvas: FrameCanvas): FrameCanvas {
  while (due.has(canvas)) paintNext(canvas);
  return canvas;
}

function paintNext(canvas: FrameCanvas): void {
  const paints = due.get(canvas) ?? [];
  // Removed only once it succeeded: when the browser is out of memory, it is tried again.
  paints[0]?.();
  paints.shift();
  if (paints.length === 0) due.delete(canvas);
}

/** For background work that reads many bitmaps. */
export const whenPainted = (): Promise<void> => painting;

async function paintBitByBit(): Promise<void> {
  await pause(FIRST_AFTER_MS);
  while (due.size > 0) {
    try {
      paintForAWhile();
      await pause(0);
    } catch (error) {
      console.warn('A frame could not be painted yet.', error);
      await pause(TRY_AGAIN_AFTER_MS);
    }
  }
}

function paintForAWhile(): void {
  const end = performance.now() + AT_ONCE_MS;
  for (const canvas of due.keys()) {
    while (due.has(canvas)) {
      paintNext(canvas);
      if (performance.now() > end) return;
    }
  }
}

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
