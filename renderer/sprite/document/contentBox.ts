import { alphaBoundingBox, type FrameCanvas } from './canvas';
import { FrameBitmapStore } from './frameBitmapStore';
import type { Rect, SpriteFrame } from './spriteProject';

const known = new WeakMap<FrameCanvas, { version: number; box: Rect | null }>();

/** Where a frame's bitmap has visible pixels. Each version of a bitmap is read once. */
export function bitmapContentBox(frameId: string): Rect | null {
  const canvas = FrameBitmapStore.get(frameId);
  if (!canvas) return null;
  const version = FrameBitmapStore.version(frameId);
  const last = known.get(canvas);
  if (last?.version === version) return last.box;
  const box = alphaBoundingBox(canvas);
  known.set(canvas, { version, box });
  return box;
}

/** The same on the animation's canvas, where the frame's offset moves it. */
export function contentBox({ id, offset }: SpriteFrame): Rect | null {
  const box = bitmapContentBox(id);
  return box && { ...box, x: box.x + offset.x, y: box.y + offset.y };
}
