import type { FrameCanvas } from './canvas';
import { FrameBitmapStore } from './frameBitmapStore';

/** Caches what `find` returns for each frame's bitmap until its pixels change; null without a bitmap. */
export function perVersion<T, More extends unknown[]>(
  find: (bitmap: FrameCanvas, ...more: More) => T,
): (frameId: string, ...more: More) => T | null {
  // Versions begin again with every animation, so the canvas itself is the key.
  const known = new WeakMap<FrameCanvas, { version: number; found: T }>();
  return (frameId, ...more) => {
    const bitmap = FrameBitmapStore.get(frameId);
    if (!bitmap) return null;
    const version = FrameBitmapStore.version(frameId);
    const last = known.get(bitmap);
    if (last?.version === version) return last.found;
    const found = find(bitmap, ...more);
    known.set(bitmap, { version, found });
    return found;
  };
}
