// Changes that a bitmap gets when somebody asks for its pixels, at the latest a moment later. To take back what was done to
// a hundred frames would halt the page otherwise, though people see a few of them.
import type { FrameCanvas } from './canvas';

/** Of each bitmap in their order. */
const due = new Map<FrameCanvas, (() => void)[]>();
const AT_ONCE_MS = 8;
let painting: Promise<void> = Promise.resolve();

/** Whoever reads the bitmap or paints into it calls `finishPainting` before. */
export function paintLater(canvas: FrameCanvas, paint: () => void): void {
  if (due.size === 0) painting = paintBitByBit();
  due.set(canvas, [...(due.get(canvas) ?? []), paint]);
}

export function finishPainting(canvas: FrameCanvas): FrameCanvas {
  const paints = due.get(canvas) ?? [];
  due.delete(canvas);
  for (const paint of paints) paint();
  return canvas;
}

/** For whoever reads many bitmaps and has time. */
export const whenPainted = (): Promise<void> => painting;

async function paintBitByBit(): Promise<void> {
  do {
    await new Promise((resolve) => setTimeout(resolve));
    const end = performance.now() + AT_ONCE_MS;
    for (const canvas of due.keys()) {
      finishPainting(canvas);
      if (performance.now() > end) break;
    }
  } while (due.size > 0);
}
