/*
 * Paints brush and eraser strokes into a frame's bitmap, and reads single colors back out of one.
 * A stroke is broken into evenly spaced dabs between its two ends, and these go to the given
 * PixelEdit in one paint call, with the areas they may touch listed beside the drawing callback.
 * Committing is left to whoever owns the edit, so several strokes can share it. Points are bitmap
 * pixels and may have fractions.
 */
import { contextOf, type FrameCanvas, type FrameContext } from '../document/canvas';
import type { Point, Rect } from '../document/spriteProject';
import type { PixelEdit } from '../state/pixelEdit';
import type { SpriteEditorState } from '../state/spriteEditorStore';

type Brush = SpriteEditorState['brush'];

interface Stroke {
  frameId: string;
  from: Point;
  to: Point;
  brush: Brush;
  erase: boolean;
  pixelMode: boolean;
}

/** One dab: a square of whole pixels, or a soft disc. */
function stampBrush(
  context: FrameContext,
  { x, y }: Point,
  { brush, erase, pixelMode }: Pick<Stroke, 'brush' | 'erase' | 'pixelMode'>,
): void {
  const size = Math.max(1, brush.size);
  context.save();
  context.globalCompositeOperation = erase ? 'destination-out' : 'source-over';
  // The eraser takes everything away, however faint the brush is.
  context.globalAlpha = erase ? 1 : brush.opacity;
  context.fillStyle = erase ? '#000000' : brush.color;
  if (brush.hard || pixelMode) {
    const half = Math.floor(size / 2);
    context.fillRect(Math.floor(x) - half, Math.floor(y) - half, size, size);
  } else {
    context.beginPath();
    context.arc(x, y, size / 2, 0, Math.PI * 2);
    context.fill();
  }
  context.restore();
}

export function strokeBrush(edit: PixelEdit, stroke: Stroke): void {
  const { frameId, from, to, brush } = stroke;
  const spacing = Math.max(0.5, brush.size / 4);
  // At least one step, since a click has equal ends and 0 / 0 would make t NaN. A size of 8 gives
  // a spacing of 2, so a stroke 10 long takes 5 steps and 6 dabs.
  const steps = Math.max(1, Math.ceil(Math.hypot(to.x - from.x, to.y - from.y) / spacing));
  const dabs = Array.from({ length: steps + 1 }, (_, step): Point => {
    const t = step / steps;
    return { x: from.x + (to.x - from.x) * t, y: from.y + (to.y - from.y) * t };
  });
  edit.paint(
    frameId,
    dabs.map((dab) => dabArea(dab, brush)),
    (context) => {
      for (const dab of dabs) stampBrush(context, dab, stroke);
    },
  );
}

/** All that a dab may touch, soft edges included. */
function dabArea({ x, y }: Point, { size }: Brush): Rect {
  // The extra pixel makes up for flooring the centre: size 5 at x 10.9 has a disc from 8.4 to
  // 13.4, and the area runs from 6 to 15.
  const reach = Math.ceil(size / 2) + 1;
  return { x: Math.floor(x) - reach, y: Math.floor(y) - reach, w: 2 * reach + 1, h: 2 * reach + 1 };
}

/** null outside the bitmap and where it is transparent. */
export function pickPixelColor(bitmap: FrameCanvas, { x, y }: Point): string | null {
  const [left, top] = [Math.floor(x), Math.floor(y)];
  if (left < 0 || top < 0 || left >= bitmap.width || top >= bitmap.height) return null;
  const [r = 0, g = 0, b = 0, alpha = 0] = contextOf(bitmap).getImageData(left, top, 1, 1).data;
  // Padding keeps the leading zeros: pure blue is only "ff" in hex, and becomes #0000ff.
  return alpha === 0 ? null : `#${((r << 16) | (g << 8) | b).toString(16).padStart(6, '0')}`;
}
