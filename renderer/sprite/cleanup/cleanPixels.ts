/*
 * Runs the enabled cleanup stages over one pixel buffer in place and in a fixed order:
 * de-aliasing, then the colour key, then the alpha fix, each working on what the one before left.
 * With a rectangle, a copy of the bytes is taken before the first stage, and everything outside
 * the rectangle is put back from it at the end.
 */
import type { Rect } from '../document/spriteProject';
import type { CleanupSettings } from '../state/cleanupSettings';
import { applyAlphaFix } from './alphaFix';
import { applyColorKey } from './colorKey';
import { deAliasGrid, deAliasNeighbor } from './deAlias';
import type { PixelBuffer } from './pixelBuffer';

/** The stages that are on, in place. They see the whole frame; with a rectangle only what lies in it changes. */
export function cleanPixels(pixels: PixelBuffer, settings: CleanupSettings, area: Rect | null): void {
  const { deAlias, colorKey, alphaFix } = settings;
  const before = area ? pixels.data.slice() : null;
  if (deAlias.enabled) (deAlias.mode === 'grid' ? deAliasGrid : deAliasNeighbor)(pixels, deAlias);
  if (colorKey.enabled) applyColorKey(pixels, colorKey);
  if (alphaFix.enabled) applyAlphaFix(pixels, alphaFix);
  if (area && before) restoreOutside(pixels, before, area);
}

function restoreOutside({ data, width, height }: PixelBuffer, before: Uint8ClampedArray, area: Rect): void {
  // Clamped to the row, as the area may reach past the frame: x -2 with w 5 gives left 0 and right
  // 3. If no column is left, every row is restored whole.
  const [left, right] = [Math.max(0, area.x), Math.min(width, area.x + area.w)];
  for (let y = 0; y < height; y += 1) {
    const [start, end] = [y * width * 4, (y + 1) * width * 4];
    const inside = y >= area.y && y < area.y + area.h && right > left;
    if (!inside) {
      data.set(before.subarray(start, end), start);
      continue;
    }
    data.set(before.subarray(start, start + left * 4), start);
    data.set(before.subarray(start + right * 4, end), start + right * 4);
  }
}

export const isCleanupEnabled = ({ deAlias, colorKey, alphaFix }: CleanupSettings): boolean =>
  deAlias.enabled || colorKey.enabled || alphaFix.enabled;
