import { alphaBoundingBox } from './canvas';
import { perVersion } from './perVersion';
import type { Point, Rect, SpriteFrame } from './spriteProject';

/** Where a frame's bitmap has visible pixels. */
export const bitmapContentBox = perVersion((bitmap) => alphaBoundingBox(bitmap));

/** The same on the animation's canvas, where the frame's offset moves it. */
export const contentBox = ({ id, offset }: SpriteFrame) => movedBy(bitmapContentBox(id), offset);

export const movedBy = (box: Rect | null, { x, y }: Point): Rect | null =>
  box && { ...box, x: box.x + x, y: box.y + y };
