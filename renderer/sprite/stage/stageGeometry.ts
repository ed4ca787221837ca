import type { Point, Rect, SpriteFrame, SpriteHitbox, SpriteProject } from '../document/spriteProject';

interface View {
  zoom: number;
  pan: Point;
}

export interface Size {
  width: number;
  height: number;
}

type CanvasSize = Pick<SpriteProject, 'canvasWidth' | 'canvasHeight'>;

const LEAST_ZOOM = 0.1;
const MOST_ZOOM = 64;
/** Left free around a sprite that fits. */
const FIT_MARGIN = 96;
export const clampZoom = (zoom: number): number => Math.min(MOST_ZOOM, Math.max(LEAST_ZOOM, zoom));

/** Where the sprite's upper left corner lies on the stage. */
export function canvasOrigin({ width, height }: Size, { canvasWidth, canvasHeight }: CanvasSize, view: View): Point {
  return {
    x: width / 2 - (canvasWidth * view.zoom) / 2 + view.pan.x,
    y: height / 2 - (canvasHeight * view.zoom) / 2 + view.pan.y,
  };
}

export function stageToCanvas(point: Point, stage: Size, project: CanvasSize, view: View): Point {
  const origin = canvasOrigin(stage, project, view);
  return { x: (point.x - origin.x) / view.zoom, y: (point.y - origin.y) / view.zoom };
}

/** Of one notch of a mouse's wheel; nothing zooms faster. */
const WHEEL_STEP = Math.log(1.2);

/** How far one event of a wheel zooms. Fingers on a touchpad send many small ones, a pinch as if Ctrl were held. */
export function wheelZoom(
  { deltaY, deltaMode, ctrlKey }: Pick<WheelEvent, 'deltaY' | 'deltaMode' | 'ctrlKey'>,
  devicePixels: number,
): number {
  // Counted in pixels; where Windows scrolls by whole screens, a notch is 1.
  const pixels = deltaMode === 0 ? deltaY : deltaY * 100;
  const distance = ctrlKey ? pixels / 100 : (pixels * devicePixels * WHEEL_STEP) / 100;
  return Math.exp(-Math.max(-WHEEL_STEP, Math.min(WHEEL_STEP, distance)));
}

/** The point under the pointer stays under it. */
export function zoomAt(point: Point, factor: number, stage: Size, project: CanvasSize, view: View): View {
  const zoom = clampZoom(view.zoom * factor);
  const held = stageToCanvas(point, stage, project, view);
  const centred = canvasOrigin(stage, project, { zoom, pan: { x: 0, y: 0 } });
  return { zoom, pan: { x: point.x - centred.x - held.x * zoom, y: point.y - centred.y - held.y * zoom } };
}

export function zoomToFit({ width, height }: Size, { canvasWidth, canvasHeight }: CanvasSize): View {
  const zoom = clampZoom(Math.min((width - FIT_MARGIN) / canvasWidth, (height - FIT_MARGIN) / canvasHeight));
  return { zoom, pan: { x: 0, y: 0 } };
}

/** The whole pixels between two points, as far as they lie in the picture. */
export function spannedRect(from: Point, to: Point, { width, height }: Size): Rect {
  const within = (value: number, most: number) => Math.min(most, Math.max(0, Math.floor(value + 0.5)));
  const [x1, x2] = [within(from.x, width), within(to.x, width)];
  const [y1, y2] = [within(from.y, height), within(to.y, height)];
  return { x: Math.min(x1, x2), y: Math.min(y1, y2), w: Math.abs(x1 - x2), h: Math.abs(y1 - y2) };
}

/** Edges count. */
export const isInRect = ({ x, y }: Point, rect: Rect): boolean =>
  x >= rect.x && x <= rect.x + rect.w && y >= rect.y && y <= rect.y + rect.h;

export const toBitmap = ({ x, y }: Point, { offset }: Pick<SpriteFrame, 'offset'>): Point => ({
  x: x - offset.x,
  y: y - offset.y,
});

type Shape = SpriteHitbox['shape'];

export const isRectShape = (shape: Shape): shape is Extract<Shape, { w: number }> => 'w' in shape;

export function isInShape(point: Point, shape: Shape): boolean {
  if (isRectShape(shape)) return isInRect(point, shape);
  return Math.hypot(point.x - shape.cx, point.y - shape.cy) <= shape.r;
}

export const shapePosition = (shape: Shape): Point =>
  isRectShape(shape) ? { x: shape.x, y: shape.y } : { x: shape.cx, y: shape.cy };

export const shapeAt = (shape: Shape, { x, y }: Point): Shape =>
  isRectShape(shape) ? { ...shape, x, y } : { ...shape, cx: x, cy: y };
