import { contextOf, createCanvas, cropCanvas, type FrameCanvas, type FrameContext } from '../document/canvas';
import type { Rect } from '../document/spriteProject';

/** Rounds halves up, as everywhere in the editor but for colour values. */
export const toWhole = (value: number): number => Math.floor(value + 0.5);

export function flipCanvasRegion(context: FrameContext, region: Rect | null, horizontal: boolean): void {
  const { canvas } = context;
  const { x, y, w, h } = region ?? { x: 0, y: 0, w: canvas.width, h: canvas.height };
  const pixels = cropCanvas(canvas, { x, y, w, h });
  context.save();
  context.clearRect(x, y, w, h);
  context.imageSmoothingEnabled = false;
  if (horizontal) {
    context.translate(2 * x + w, 0);
    context.scale(-1, 1);
  } else {
    context.translate(0, 2 * y + h);
    context.scale(1, -1);
  }
  context.drawImage(pixels, x, y);
  context.restore();
}

function smoothUnless(pixelMode: boolean, canvas: FrameCanvas) {
  const context = contextOf(canvas);
  context.imageSmoothingEnabled = !pixelMode;
  context.imageSmoothingQuality = 'high';
  return context;
}

/** Clockwise. */
export function rotateCanvas(bitmap: FrameCanvas, degrees: number, pixelMode: boolean): FrameCanvas {
  const angle = (degrees * Math.PI) / 180;
  // A quarter turn isn't quite one in floating point.
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)].map((value) => Math.round(value * 1e12) / 1e12) as [
    number,
    number,
  ];
  const { width, height } = bitmap;
  const turned = createCanvas(
    Math.max(1, toWhole(width * Math.abs(cos) + height * Math.abs(sin))),
    Math.max(1, toWhole(width * Math.abs(sin) + height * Math.abs(cos))),
  );
  const context = smoothUnless(pixelMode, turned);
  context.setTransform(cos, sin, -sin, cos, turned.width / 2, turned.height / 2);
  context.drawImage(bitmap, -width / 2, -height / 2);
  context.resetTransform();
  return turned;
}

export function scaleCanvas(bitmap: FrameCanvas, factor: number, pixelMode: boolean): FrameCanvas {
  const side = (length: number) => Math.max(1, toWhole(length * factor));
  const scaled = createCanvas(side(bitmap.width), side(bitmap.height));
  smoothUnless(pixelMode, scaled).drawImage(bitmap, 0, 0, scaled.width, scaled.height);
  return scaled;
}

/** Puts a picture into the middle, in place of what was there. */
export function drawCentred(context: FrameContext, picture: FrameCanvas): void {
  const { width, height } = context.canvas;
  context.clearRect(0, 0, width, height);
  context.imageSmoothingEnabled = false;
  context.drawImage(picture, toWhole((width - picture.width) / 2), toWhole((height - picture.height) / 2));
}
