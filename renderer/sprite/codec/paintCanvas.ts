import { contextOf, createCanvas, type FrameCanvas, type FrameContext } from '../document/canvas';

/** Painted at once: the browser would keep every image that was drawn until the canvas is first read. */
export function paintCanvas(width: number, height: number, paint: (context: FrameContext) => void): FrameCanvas {
  const canvas = createCanvas(width, height);
  const context = contextOf(canvas);
  paint(context);
  context.getImageData(0, 0, 1, 1);
  return canvas;
}
